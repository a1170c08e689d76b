import { randomBytes, type ScryptOptions, scrypt } from 'node:crypto'
import { promisify } from 'node:util'
import { Refusal } from '../../refusal.ts'
import { sameBytes } from '../tokens.ts'

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)
const blockSize = 8
const rounds = 3

/** The rest of the four threads that Node.js has for such work goes on reading files for pages. */
const atOnce = 2
/** A class that signs in together waits some seconds; whoever comes after that is asked to try again. */
const mostWaiting = 60

/** Keeps passwords as hashes that take long to make, so that nobody can try many. */
export class Passwords {
  private nobodys?: Promise<string>
  private running = 0
  private readonly waiting: (() => void)[] = []

  /** The cost is a power of two. It stands in each hash, so that it can be raised without locking anybody out. */
  constructor(private readonly cost: number) {}

  async hash(password: string): Promise<string> {
    const salt = randomBytes(16)
    const key = await this.stretch(password, salt, this.cost, blockSize, rounds)
    return ['scrypt', this.cost, blockSize, rounds, salt.toString('base64url'), key.toString('base64url')].join('$')
  }

  /** Takes as long for an account that has no password, or does not exist. */
  async isRight(password: string, hash: string | null | undefined): Promise<boolean> {
    this.nobodys ??= this.hash(randomBytes(16).toString('base64url'))
    const [, N, r, p, salt, key] = (hash ?? (await this.nobodys)).split('$')
    const given = await this.stretch(password, Buffer.from(salt!, 'base64url'), Number(N), Number(r), Number(p))
    return sameBytes(given, Buffer.from(key!, 'base64url')) && hash != null
  }

  private async stretch(password: string, salt: Buffer, N: number, r: number, p: number): Promise<Buffer> {
    if (this.waiting.length >= mostWaiting) {
      throw new Refusal('SERVER_BUSY', 'Too many people sign in right now. Try again in a moment.', { httpStatus: 503 })
    }
    if (this.running === atOnce) await new Promise<void>((free) => this.waiting.push(free))
    else this.running++
    try {
      return await derive(password.normalize('NFKC'), salt, 32, { N, r, p, maxmem: 256 * (N + p) * r })
    } finally {
      const next = this.waiting.shift()
      if (next) next()
      else this.running--
    }
  }
}
