import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import { newIdempotencyKey } from '#core/ids.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { SayableError } from '#core/net/explain.ts'
import type { Outbox } from '#core/outbox.ts'
import { Task } from '#core/task.ts'
import type { GoldQuote } from '#features/gold/themes/theme-shop.ts'
import { coachAppearances } from '#ui/kit/coach/appearance.ts'
import { prepareCoachOutfit } from '#ui/kit/coach/outfits.ts'
import type { PreparedCoachOutfit } from '#ui/kit/coach/paint-figure.ts'
import {
  loadWardrobeCatalog,
  normaliseAccessory,
  type OutfitLoadout,
  type WardrobeCatalog,
  type WardrobeItem,
  wornItemIds,
} from '#ui/kit/coach/wardrobe.ts'
import { isSameLoadout, tryOnItem } from './dressing.ts'
import { equippedItems, type Fitting, fitWardrobe } from './fitting.ts'
import type { OutfitShop } from './outfit-shop.ts'
import { wardrobeTexts } from './texts.ts'

export interface DressingRoomServices {
  readonly shop: Pick<OutfitShop, 'wardrobe' | 'quote' | 'save'>
  readonly orders: Pick<Outbox<{ readonly quoteId: string }, string | undefined>, 'add'>
  /** The coins in the player's wallet. */
  readonly balance: () => Promise<number>
  readonly locale: AppUiLocale
  /** Without a text what was told before no longer holds. */
  readonly tell: (what?: Sayable) => void
  /** A coach is dressed otherwise from now on. */
  readonly saved: (coach: string) => void
  /** Replaced by tests, which have no pictures. */
  readonly prepare?: typeof prepareCoachOutfit
  readonly loadCatalog?: typeof loadWardrobeCatalog
}

/** Asks whether a piece shall be bought at the price that the backend stands by. */
export interface UnlockQuestion extends Pick<GoldQuote, 'price' | 'balance'> {
  readonly item: WardrobeItem
  readonly answer: (yes: boolean) => void
}

interface Room extends Fitting {
  /** What the coach has on now. */
  readonly edited: OutfitLoadout
}

/** Where the player dresses the coaches, one at a time, and buys what they have not got. */
export class DressingRoom {
  /** The coach on the stage. */
  coach: string
  balance: number | undefined
  /** What is seen: it follows the clothes as soon as their pictures are there. */
  outfit: PreparedCoachOutfit | undefined
  question: UnlockQuestion | undefined
  readonly loading = new Task()
  /** A coach comes, or clothes are bought and kept. */
  readonly changing = new Task()

  private own: WardrobeCatalog | undefined
  private rooms: ReadonlyMap<string, Room> = new Map()
  private readonly dressings = new CurrentRun()

  constructor(
    readonly coaches: readonly string[],
    private readonly services: DressingRoomServices,
  ) {
    this.coach = coaches[0]!
    makeAutoObservable(this, { coaches: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    if (!this.room) void this.load()
    return () => {
      this.answerQuestion(false)
      this.loading.leave()
      this.changing.leave()
      this.dressings.cancel()
    }
  }

  get room(): Room | undefined {
    return this.rooms.get(this.coach)
  }

  load() {
    return this.loading.run(() => this.enter(this.coach))
  }

  /** Fetches a coach's wardrobe, and puts the coach on the stage once their pictures are there. */
  private async enter(coach: string) {
    const { loadCatalog = loadWardrobeCatalog } = this.services
    this.own ??= await loadCatalog()
    const room = await this.fetch(coach)
    const isCurrent = this.dressings.begin()
    const outfit = await this.prepare(coach, room.catalog, room.edited)
    if (!isCurrent()) return
    runInAction(() => {
      this.keep(coach, room)
      this.coach = coach
      this.outfit = outfit
    })
  }

  /** What the player has tried on stays, unless another device has dressed the coach meanwhile. */
  private async fetch(coach: string): Promise<Room> {
    const { shop, balance, locale } = this.services
    const [wardrobe, coins] = await Promise.all([shop.wardrobe(coach), balance().catch(() => undefined)])
    const fitting = fitWardrobe(coachAppearances.get(coach)!, this.own!, wardrobe, locale)
    const before = this.rooms.get(coach)
    const staysOn =
      before !== undefined &&
      isSameLoadout(before.loadout, fitting.loadout) &&
      wornItemIds(before.edited).every((id) => fitting.catalog.itemsById.has(id))
    runInAction(() => {
      this.balance = coins
    })
    return { ...fitting, edited: staysOn ? before.edited : fitting.loadout }
  }

  private keep(coach: string, room: Room) {
    this.rooms = new Map(this.rooms).set(coach, room)
  }

  private prepare(coach: string, catalog: WardrobeCatalog, loadout: OutfitLoadout) {
    const { prepare = prepareCoachOutfit } = this.services
    return prepare(coachAppearances.get(coach)!, catalog, normaliseAccessory(loadout))
  }

  async choose(coach: string) {
    if (coach === this.coach || this.changing.isRunning) return
    await this.changing.run(() => this.enter(coach))
    this.tellFailure()
  }

  /** A tap on a piece: it is put on, bought, or cannot be worn now. */
  async tap(item: WardrobeItem) {
    const { room, changing } = this
    if (!room || changing.isRunning) return
    const { edited: loadout, owned: ownedItemIds, samples } = room
    const fitting = tryOnItem({ loadout, ownedItemIds, samples }, item)
    if (fitting.does === 'refuse') this.services.tell(wardrobeTexts[fitting.why])
    else if (fitting.does === 'wear') await this.wear(fitting.loadout)
    else await this.save(fitting.loadout)
  }

  /** Puts everything back as it was last saved. */
  revert() {
    if (this.room) void this.wear(this.room.loadout)
  }

  private async wear(edited: OutfitLoadout) {
    const { coach, room } = this
    this.keep(coach, { ...room!, edited })
    const isCurrent = this.dressings.begin()
    try {
      const outfit = await this.prepare(coach, room!.catalog, edited)
      if (!isCurrent()) return
      runInAction(() => {
        this.outfit = outfit
      })
    } catch {
      if (!isCurrent()) return
      // What can't be seen is not worn.
      this.keep(coach, { ...this.room!, edited: this.outfit!.loadout })
      this.services.tell(wardrobeTexts.outfitFailed)
    }
  }

  /** Buys what the outfit needs, one piece after the other, and keeps it on. */
  async save(loadout = this.room?.edited) {
    const { coach, room, changing } = this
    if (!room || !loadout || wornItemIds(loadout).some((id) => room.samples.has(id))) return
    this.services.tell()
    await changing.run(async () => {
      const wanted = normaliseAccessory(loadout)
      await this.refresh(coach)
      const { saved, loadout: worn } = this.rooms.get(coach)!
      if (saved.version === room.saved.version) {
        if (!(await this.buyAll(coach, wanted))) return false
        await this.keepOn(coach, wanted)
      } else if (!isSameLoadout(worn, wanted)) {
        // Another device was faster. With what the backend knows now, the next try works.
        throw new SayableError(wardrobeTexts.outfitFailed)
      }
      await this.takeOver(coach)
    })
    this.tellFailure()
  }

  /** False when the player has thought better of it. */
  private async buyAll(coach: string, loadout: OutfitLoadout): Promise<boolean> {
    const { shop, orders } = this.services
    for (const id of wornItemIds(loadout)) {
      const { catalog, owned, garments } = this.rooms.get(coach)!
      const item = catalog.itemsById.get(id)
      const offer = garments.find(({ itemId }) => itemId === id)?.offer
      if (!item || !offer || offer.price < 1 || owned.has(id)) continue
      const quote = await shop.quote(offer)
      if (!(await this.ask(item, quote))) return false
      const settled = await orders.add({ quoteId: quote.quoteId })
      // It is kept, and goes out when there is a connection: the way in waits for it.
      if (!settled) throw new SayableError('cantConnectCheckYourConnectionAnd')
      if (settled.refusal) throw settled.refusal
      if (settled.answer === 'INSUFFICIENT_GOLD') throw new SayableError('youDoNotHaveEnoughGold')
      if (settled.answer) throw new SayableError(wardrobeTexts.outfitFailed)
      await this.refresh(coach)
    }
    return true
  }

  private ask(item: WardrobeItem, { price, balance }: GoldQuote): Promise<boolean> {
    return new Promise((answer) => {
      runInAction(() => {
        this.question = { item, price, balance, answer }
      })
    })
  }

  answerQuestion(yes: boolean) {
    const { question } = this
    this.question = undefined
    question?.answer(yes)
  }

  private async keepOn(coach: string, loadout: OutfitLoadout) {
    const room = this.rooms.get(coach)!
    const items = equippedItems(coach, room, loadout)
    await this.services.shop.save(coach, room.saved.version, items, newIdempotencyKey())
  }

  /** The coach wears what was saved, here and everywhere. */
  private async takeOver(coach: string) {
    this.services.saved(coach)
    const room = await this.fetch(coach)
    this.keep(coach, room)
    if (coach === this.coach) await this.wear(room.loadout)
  }

  /** Asks again what the backend knows; what the coach has on stays on. */
  private async refresh(coach: string) {
    const { edited } = this.rooms.get(coach)!
    this.keep(coach, { ...(await this.fetch(coach)), edited })
  }

  private tellFailure() {
    const { error } = this.changing
    if (error === undefined) return
    this.services.tell(error instanceof SayableError ? error.what : wardrobeTexts.outfitFailed)
  }
}
