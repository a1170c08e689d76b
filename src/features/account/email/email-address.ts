/** Where most people have their mail; of two that are equally near to a mistyped one, the first is meant. */
const commonEmailDomains: readonly string[] = [
  'gmail.com',
  'outlook.com',
  'hotmail.com',
  'yahoo.com',
  'icloud.com',
  'qq.com',
  '163.com',
  '126.com',
  'naver.com',
  'daum.net',
  'hanmail.net',
  'foxmail.com',
  'sina.com',
  'live.com',
  'yahoo.co.jp',
]

const mostSlips = 2

/** The domain that somebody probably meant who mistyped it by a letter or two. */
export function suggestEmailDomain(email: string): string | undefined {
  const at = email.indexOf('@')
  const domain = email
    .slice(at + 1)
    .trim()
    .toLowerCase()
  if (at < 1 || !domain || commonEmailDomains.includes(domain)) return undefined
  let suggested: string | undefined
  let fewest = mostSlips + 1
  for (const known of commonEmailDomains) {
    if (Math.abs(known.length - domain.length) > mostSlips) continue
    const slips = countSlips(domain, known)
    if (slips >= fewest) continue
    fewest = slips
    suggested = known
  }
  return suggested
}

/** Letters too many, missing, wrong, or swapped with their neighbour (the optimal string alignment distance). */
function countSlips(typed: string, meant: string): number {
  let beforeLast: readonly number[] = []
  let last = Array.from({ length: meant.length + 1 }, (_, column) => column)
  for (let row = 1; row <= typed.length; row++) {
    const current = [row]
    for (let column = 1; column <= meant.length; column++) {
      const isSame = typed[row - 1] === meant[column - 1]
      const isSwapped = typed[row - 1] === meant[column - 2] && typed[row - 2] === meant[column - 1]
      current[column] = Math.min(
        last[column]! + 1,
        current[column - 1]! + 1,
        last[column - 1]! + (isSame ? 0 : 1),
        isSwapped ? beforeLast[column - 2]! + 1 : Number.POSITIVE_INFINITY,
      )
    }
    beforeLast = last
    last = current
  }
  return last[meant.length]!
}
