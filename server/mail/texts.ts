import type { AppUiLocale } from '#core/l10n/locale.ts'

interface MailText {
  readonly subject: string
  readonly text: string
}

type MailTexts = Readonly<Record<AppUiLocale, (code: string) => MailText>>

/** The code stands in the subject too, where a phone shows it without opening the mail. */
export const mailTexts = {
  REGISTER: {
    en: (code) => ({
      subject: `${code} is your Kaloran code`,
      text: `Welcome to Kaloran!\n\nEnter this code to create your account: ${code}\n\nIt is good for 10 minutes. If you did not ask for it, ignore this mail.`,
    }),
    zhCn: (code) => ({
      subject: `${code} 是你的 Kaloran 验证码`,
      text: `欢迎来到 Kaloran！\n\n请输入此验证码完成注册：${code}\n\n验证码 10 分钟内有效。如果不是你本人操作，请忽略这封邮件。`,
    }),
    zhTw: (code) => ({
      subject: `${code} 是你的 Kaloran 驗證碼`,
      text: `歡迎來到 Kaloran！\n\n請輸入此驗證碼完成註冊：${code}\n\n驗證碼 10 分鐘內有效。如果不是你本人操作，請忽略這封郵件。`,
    }),
    ja: (code) => ({
      subject: `${code} はKaloranの確認コードです`,
      text: `Kaloranへようこそ！\n\n次のコードを入力してアカウントを作成してください：${code}\n\nコードの有効期限は 10 分です。お心当たりがない場合は、このメールを無視してください。`,
    }),
    ko: (code) => ({
      subject: `${code} Kaloran 인증 코드`,
      text: `Kaloran에 오신 걸 환영해요!\n\n다음 코드를 입력해 계정을 만드세요: ${code}\n\n코드는 10분 동안 쓸 수 있어요. 요청한 적이 없다면 이 메일은 무시해 주세요.`,
    }),
  },
  VERIFY: {
    en: (code) => ({
      subject: `${code} confirms your email`,
      text: `Enter this code in Kaloran to confirm your email address: ${code}\n\nIt is good for 10 minutes. If you did not ask for it, ignore this mail.`,
    }),
    zhCn: (code) => ({
      subject: `${code} 用于验证你的邮箱`,
      text: `请在 Kaloran 中输入此验证码以验证你的邮箱：${code}\n\n验证码 10 分钟内有效。如果不是你本人操作，请忽略这封邮件。`,
    }),
    zhTw: (code) => ({
      subject: `${code} 用於驗證你的電子郵件`,
      text: `請在 Kaloran 中輸入此驗證碼以驗證你的電子郵件：${code}\n\n驗證碼 10 分鐘內有效。如果不是你本人操作，請忽略這封郵件。`,
    }),
    ja: (code) => ({
      subject: `${code} でメールアドレスを確認`,
      text: `Kaloranで次のコードを入力し、メールアドレスを確認してください：${code}\n\nコードの有効期限は 10 分です。お心当たりがない場合は、このメールを無視してください。`,
    }),
    ko: (code) => ({
      subject: `${code} 이메일 인증 코드`,
      text: `Kaloran에서 다음 코드를 입력해 이메일을 인증하세요: ${code}\n\n코드는 10분 동안 쓸 수 있어요. 요청한 적이 없다면 이 메일은 무시해 주세요.`,
    }),
  },
  RESET: {
    en: (code) => ({
      subject: `${code} resets your password`,
      text: `Enter this code in Kaloran to set a new password: ${code}\n\nIt is good for 10 minutes. If you did not ask for it, ignore this mail: your password stays as it is.`,
    }),
    zhCn: (code) => ({
      subject: `${code} 用于重置你的密码`,
      text: `请在 Kaloran 中输入此验证码以设置新密码：${code}\n\n验证码 10 分钟内有效。如果不是你本人操作，请忽略这封邮件，你的密码不会改变。`,
    }),
    zhTw: (code) => ({
      subject: `${code} 用於重設你的密碼`,
      text: `請在 Kaloran 中輸入此驗證碼以設定新密碼：${code}\n\n驗證碼 10 分鐘內有效。如果不是你本人操作，請忽略這封郵件，你的密碼不會改變。`,
    }),
    ja: (code) => ({
      subject: `${code} でパスワードを再設定`,
      text: `Kaloranで次のコードを入力し、新しいパスワードを設定してください：${code}\n\nコードの有効期限は 10 分です。お心当たりがない場合は、このメールを無視してください。パスワードは変わりません。`,
    }),
    ko: (code) => ({
      subject: `${code} 비밀번호 재설정 코드`,
      text: `Kaloran에서 다음 코드를 입력해 새 비밀번호를 설정하세요: ${code}\n\n코드는 10분 동안 쓸 수 있어요. 요청한 적이 없다면 이 메일은 무시해 주세요. 비밀번호는 바뀌지 않아요.`,
    }),
  },
} as const satisfies Record<string, MailTexts>

/** For somebody who wants to register an address that has an account: only its owner learns of it. */
export const alreadyRegistered: Readonly<Record<AppUiLocale, MailText>> = {
  en: {
    subject: 'You already have a Kaloran account',
    text: 'Somebody, probably you, wanted to create a Kaloran account with this address. It has one already: sign in with your email and password, or reset the password if you forgot it.',
  },
  zhCn: {
    subject: '你已经有 Kaloran 账号了',
    text: '有人（可能是你本人）想用这个邮箱注册 Kaloran。该邮箱已有账号：请用邮箱和密码登录；如果忘记密码，可以重置密码。',
  },
  zhTw: {
    subject: '你已經有 Kaloran 帳號了',
    text: '有人（可能是你本人）想用這個電子郵件註冊 Kaloran，但它已經有帳號了。請用電子郵件和密碼登入；如果忘記密碼，可以重設密碼。',
  },
  ja: {
    subject: 'Kaloranのアカウントはすでにあります',
    text: 'このメールアドレスでKaloranのアカウントを作成しようとした方がいます（おそらくご本人です）。このアドレスにはすでにアカウントがあります。メールアドレスとパスワードでログインするか、パスワードを忘れた場合は再設定してください。',
  },
  ko: {
    subject: '이미 Kaloran 계정이 있어요',
    text: '이 이메일로 Kaloran에 가입하려는 요청이 있었어요. 이미 계정이 있으니 이메일과 비밀번호로 로그인하세요. 비밀번호를 잊었다면 재설정할 수 있어요.',
  },
}
