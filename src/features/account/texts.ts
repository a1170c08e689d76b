/** What the app's catalogue does not say. */
export const wrongCredentials = {
  en: 'The email or password is not correct',
  zhCn: '邮箱或密码不正确',
  zhTw: '電子郵件或密碼不正確',
  ja: 'メールアドレスまたはパスワードが正しくありません',
  ko: '이메일 또는 비밀번호가 올바르지 않습니다',
}
