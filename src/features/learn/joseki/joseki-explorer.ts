import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { GamePosition } from '#core/go/game-position.ts'
import type { Move } from '#core/go/stone.ts'
import { isOffline } from '#core/net/explain.ts'
import { ApiRequestError } from '#core/net/failure.ts'
import type { SessionController } from '#features/account/session.ts'
import type { JosekiFailure } from './joseki-explorer-view.tsx'
import type { JosekiNode, JosekiService } from './joseki-service.ts'

/** Walks through the corner sequences of a board, one family at a time. */
export class JosekiExplorer {
  boardSize = 19
  roots: readonly JosekiNode[] = []
  selectedRoot: JosekiNode | undefined
  /** From the first move to the one shown. */
  path: readonly JosekiNode[] = []
  loading = false
  failure: JosekiFailure | undefined
  private readonly loads = new CurrentRun()

  constructor(
    private readonly service: Pick<JosekiService, 'roots' | 'tree'>,
    private readonly session: Pick<SessionController, 'viewer'>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    void this.load()
    return this.loads.cancel.bind(this.loads)
  }

  chooseSize(boardSize: number): void {
    this.boardSize = boardSize
    void this.load()
  }

  async load(): Promise<void> {
    this.roots = []
    this.selectedRoot = undefined
    await this.fetch(async (isCurrent) => {
      const roots = await this.service.roots(this.boardSize)
      if (!isCurrent()) return
      runInAction(() => {
        this.roots = roots
      })
      if (roots[0]) await this.fetchTree(roots[0], isCurrent)
    })
  }

  async open(root: JosekiNode): Promise<void> {
    await this.fetch((isCurrent) => this.fetchTree(root, isCurrent))
  }

  private async fetchTree(root: JosekiNode, isCurrent: () => boolean) {
    runInAction(() => {
      this.selectedRoot = root
    })
    const tree = await this.service.tree(this.boardSize, root.positionHash)
    if (isCurrent()) runInAction(() => this.follow([tree]))
  }

  /** Whoever chooses again while something loads sees only what was chosen last. */
  private async fetch(work: (isCurrent: () => boolean) => Promise<void>) {
    const isCurrent = this.loads.begin()
    this.path = []
    this.failure = undefined
    this.loading = true
    let failure: JosekiFailure | undefined
    try {
      await work(isCurrent)
    } catch (error) {
      failure = this.kindOf(error)
    }
    if (!isCurrent()) return
    runInAction(() => {
      this.failure = failure
      this.loading = false
    })
  }

  private kindOf(error: unknown): JosekiFailure {
    if (isOffline(error)) return 'network'
    const status = error instanceof ApiRequestError ? error.response?.status : undefined
    return (status === 401 || status === 403) && !this.session.viewer ? 'signIn' : 'other'
  }

  get node(): JosekiNode | undefined {
    return this.path.at(-1)
  }

  private follow(path: readonly JosekiNode[]) {
    this.path = path
  }

  goOn(node: JosekiNode): void {
    this.follow([...this.path, node])
  }

  /** A tap beside every continuation means nothing. */
  playAt(column: number, row: number): void {
    const next = this.node?.children.find(({ moveCol, moveRow }) => moveCol === column && moveRow === row)
    if (next) this.goOn(next)
  }

  back(): void {
    this.follow(this.path.slice(0, -1))
  }

  toStart(): void {
    this.follow(this.path.slice(0, 1))
  }

  /** What stands after the moves, by the rules: some of them take stones. */
  get stones(): readonly Move[] {
    const moves = this.path.map(({ moveColor, moveCol, moveRow }) => ({
      color: moveColor,
      point: { column: moveCol, row: moveRow },
    }))
    return new GamePosition(new BoardPosition(this.boardSize), 'black').along(moves).at(-1)!.stones
  }
}
