import { provider } from '#core/container.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { optionalInt, optionalList, optionalText, readInt, readList, readMap } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'

/** A move of a corner sequence, with everything that may follow. */
export interface JosekiNode {
  readonly id: number
  /** Names the family; on first moves only. */
  readonly positionHash: string
  readonly moveColor: StoneColor
  readonly moveRow: number
  readonly moveCol: number
  readonly category: string
  readonly comment: string
  readonly children: readonly JosekiNode[]
}

export function parseJosekiNode(value: unknown): JosekiNode {
  const json = readMap(value, 'joseki')
  readInt(json.boardSize, 'boardSize')
  return {
    id: readInt(json.id, 'id'),
    positionHash: optionalText(json.positionHash, 'positionHash') ?? '',
    moveColor: /^w(hite)?$/i.test(optionalText(json.moveColor, 'moveColor') ?? '') ? 'white' : 'black',
    moveRow: optionalInt(json.moveRow, 'moveRow') ?? 0,
    moveCol: optionalInt(json.moveCol, 'moveCol') ?? 0,
    category: optionalText(json.category, 'category') ?? '',
    comment: optionalText(json.comment, 'comment') ?? '',
    children: (optionalList(json.children, 'children') ?? []).map(parseJosekiNode),
  }
}

const josekiRoots = loudGql`query josekiRoots($boardSize: Int!) { josekiRoots(boardSize: $boardSize) }`
const josekiTree = loudGql`query josekiTree($boardSize: Int!, $hash: String!) { josekiTree(boardSize: $boardSize, hash: $hash) }`

export class JosekiService {
  constructor(private readonly api: ApiClient) {}

  /** The families of sequences on a board, each by its first move. */
  roots(boardSize: number): Promise<readonly JosekiNode[]> {
    return runGraphQlRequest(this.api, josekiRoots, {
      variables: { boardSize },
      parse: (value) => readList(value, 'josekiRoots').map(parseJosekiNode),
    })
  }

  tree(boardSize: number, hash: string): Promise<JosekiNode> {
    return runGraphQlRequest(this.api, josekiTree, { variables: { boardSize, hash }, parse: parseJosekiNode })
  }
}

export const josekiServiceProvider = provider((get) => new JosekiService(get(apiClientProvider)))
