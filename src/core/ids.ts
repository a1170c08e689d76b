let lastMicros = 0

/** Microseconds since the epoch. The clock counts milliseconds, so calls within one are told apart by counting on. */
export function microsecondsNow(): number {
  lastMicros = Math.max(lastMicros + 1, Date.now() * 1000)
  return lastMicros
}

export function randomBytes(length: number): Uint8Array<ArrayBuffer> {
  return crypto.getRandomValues(new Uint8Array(length))
}

export function hexadecimal(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/**
 * For a command that may be sent twice but must act once: a random UUID (version 4). Pages without a secure address
 * have no `crypto.randomUUID`.
 */
export function newIdempotencyKey(): string {
  const bytes = randomBytes(16)
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return hexadecimal(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

const crockford = '0123456789ABCDEFGHJKMNPQRSTVWXYZ'

/** 26 characters that sort by the time they were made. */
export function ulid(now = Date.now()): string {
  let time = ''
  for (let rest = now, i = 0; i < 10; i++, rest = Math.floor(rest / 32)) time = crockford.charAt(rest % 32) + time
  return time + Array.from(randomBytes(16), (byte) => crockford.charAt(byte % 32)).join('')
}
