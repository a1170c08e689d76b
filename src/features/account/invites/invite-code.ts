const form = /^[2-9A-HJKMNP-Z]{8}$/

/** The code in what a person typed or a link carried: blanks, dashes and full stops do not count, nor does the case. */
export function normalizeInviteCode(text: string | undefined): string | undefined {
  const code = text?.replace(/[\s.-]/g, '').toUpperCase()
  return code && form.test(code) ? code : undefined
}
