import { randomBytes, type ScryptOptions, scrypt } from 'node:crypto'
import { promisify } from 'node:util'
import { sameBytes } from '../../players/tokens.ts'
import { Refusal } from '../../refusal.ts'
import { asker, Turns } from '../../turns.ts'

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)
const blockSize = 8
const rounds = 3

/** The rest of the four threads that Node.js has for such work goes on reading files for pages. */
const atOnce = 2
/** A class that signs in together waits some seconds; when more come, some are asked to try again. */
const mostWaiting = 60

interface Waiting {
  readonly start: () => void
  readonly refuse: () => void
}

/**
 * Keeps passwords as hashes that take long to make, so that nobody can try many. Whoever is known goes first: somebody who
 * is signed in, or on a device that the account knows.
 */
export class Passwords {
  private nobodys?: Promise<string>
  private running = 0
  private readonly known = new Turns<Waiting>()
  private readonly others = new Turns<Waiting>()

  /** The cost is a power of two. It stands in each hash, so that it can be raised without locking anybody out. */
  constructor(private readonly cost: number) {}

  async hash(password: string, isKnown = false): Promise<string> {
    const salt = randomBytes(16)
    const key = await this.stretch(isKnown, password, salt, this.cost, blockSize, rounds)
    return ['scrypt', this.cost, blockSize, rounds, salt.toString('base64url'), key.toString('base64url')].join('$')
  }

  /** Takes as long for an account that has no password, or does not exist. */
  async isRight(password: string, hash: string | null | undefined, isKnown = false): Promise<boolean> {
    this.nobodys ??= this.hash(randomBytes(16).toString('base64url'), true)
    const [, N, r, p, salt, key] = (hash ?? (await this.nobodys)).split('$')
    const given = await this.stretch(
      isKnown,
      password,
      Buffer.from(salt!, 'base64url'),
      Number(N),
      Number(r),
      Number(p),
    )
    return sameBytes(given, Buffer.from(key!, 'base64url')) && hash != null
  }

  private async stretch(
    isKnown: boolean,
    password: string,
    salt: Buffer,
    N: number,
    r: number,
    p: number,
  ): Promise<Buffer> {
    if (this.running === atOnce) await this.wait(isKnown)
    else this.running++
    try {
      return await derive(password.normalize('NFKC'), salt, 32, { N, r, p, maxmem: 256 * (N + p) * r })
    } finally {
      const next = this.known.next() ?? this.others.next()
      if (next) next.start()
      else this.running--
    }
  }

  /** However many come from one place, the others keep theirs in the queue. */
  private wait(isKnown: boolean): Promise<void> {
    return new Promise<void>((start, reject) => {
      const refuse = () =>
        reject(
          new Refusal('SERVER_BUSY', 'Too many people sign in right now. Try again in a moment.', { httpStatus: 503 }),
        )
      const queue = isKnown ? this.known : this.others
      queue.add(asker.getStore() ?? [], { start, refuse })
      if (queue.size > mostWaiting) queue.dropOne()!.refuse()
    })
  }
}
