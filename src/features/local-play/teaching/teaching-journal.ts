import { provider } from '#core/container.ts'
import { digestOf } from '#core/digest.ts'
import { type Files, filesProvider } from '#core/platform/files.ts'
import { type ReviewShelf, readReview, writeReview } from '#features/review/kept-review.ts'
import type { CoachGameService } from './coach-game-service.ts'
import { readTeachingRecord, recordId, type TeachingRecord, writeTeachingRecord } from './teaching-record.ts'

const largestRecord = 2 * 1024 * 1024
const ending = '.journal'

function teachingJournalFolder(scope: string): string {
  if (!scope) throw new Error('Account scope is required')
  return `support/coach_play/${digestOf(scope)}`
}

const pathOf = ({ scope, id }: Pick<TeachingRecord, 'scope' | 'id'>) => `${teachingJournalFolder(scope)}/${id}${ending}`

/** The game has gone on in another window of the app. */
export class OvertakenRecord extends Error {}

/** The games against coaches that lie on this device, a folder for each player and a file for each game. */
export class TeachingJournal {
  constructor(private readonly files: Files) {}

  /** Newest first. Files that are no game of this player are left where they are, and counted. */
  async listTeachingRecords(scope: string): Promise<{ records: readonly TeachingRecord[]; skipped: number }> {
    const folder = teachingJournalFolder(scope)
    const names = (await this.files.list(folder)).filter((name) => name.endsWith(ending))
    const read = names.map((name) => this.readRecord(`${folder}/${name}`, scope).catch(() => undefined))
    const records = (await Promise.all(read)).filter((record) => record !== undefined)
    records.sort((a, b) => (a.id < b.id ? 1 : -1))
    return { records, skipped: names.length - records.length }
  }

  async findTeachingRecord(scope: string, id: string): Promise<TeachingRecord | undefined> {
    return recordId.test(id) ? this.readRecord(pathOf({ scope, id }), scope) : undefined
  }

  /**
   * Replaces the game's file as a whole: whatever happens meanwhile, the old one or the new one is there. Moves made in
   * another window are not written over: then this fails with `OvertakenRecord`.
   */
  async commitTeachingRecord(record: TeachingRecord): Promise<void> {
    if (!recordId.test(record.id)) throw new Error('Invalid record ID')
    const content = new TextEncoder().encode(writeTeachingRecord(record))
    if (content.length > largestRecord) throw new Error('Teaching record is too large')
    const path = pathOf(record)
    await this.files.inTurn(path, async () => {
      const stored = await this.readRecord(path, record.scope).catch(() => undefined)
      if (stored && stored.revision > record.revision) throw new OvertakenRecord()
      await this.files.write(path, content)
    })
  }

  /** The review of a game lies beside it. */
  reviewShelf(scope: string, id: string): ReviewShelf {
    const path = `${teachingJournalFolder(scope)}/${id}.review`
    return {
      read: async () => {
        const text = await this.files.readText(path)
        return text === undefined ? undefined : readReview(text)
      },
      write: (review) => this.files.write(path, writeReview(review)),
    }
  }

  private async readRecord(path: string, scope: string): Promise<TeachingRecord | undefined> {
    if (((await this.files.size(path)) ?? 0) > largestRecord) return undefined
    const text = await this.files.readText(path)
    return text === undefined ? undefined : readTeachingRecord(text, scope)
  }
}

export const teachingJournalProvider = provider((get) => new TeachingJournal(get(filesProvider)))

/** Tells the server how a game has ended, if it has not heard yet; what fails is tried again another time. */
export async function deliverEndReport(
  record: TeachingRecord,
  journal: Pick<TeachingJournal, 'commitTeachingRecord'>,
  service: CoachGameService,
): Promise<boolean> {
  if (!record.endVariables || record.endDelivered) return false
  try {
    await service.endCoachGame(record.endVariables)
  } catch {
    return false
  }
  await journal.commitTeachingRecord({ ...record, endDelivered: true }).catch(() => {})
  return true
}
