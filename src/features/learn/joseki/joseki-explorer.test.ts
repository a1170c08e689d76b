import { expect, test } from 'vitest'
import { JosekiExplorer } from './joseki-explorer.ts'
import { parseJosekiNode } from './joseki-service.ts'

const node = (id: number, point: readonly [number, number], children: readonly object[] = [], rest: object = {}) => ({
  id,
  boardSize: 9,
  positionHash: `hash ${id}`,
  moveCol: point[0],
  moveRow: point[1],
  children,
  ...rest,
})

test('a node without an id or a board is refused, and colours are read as they come', () => {
  expect(() => parseJosekiNode({ boardSize: 9, id: '7' })).toThrow()
  expect(() => parseJosekiNode({ id: 7 })).toThrow()
  const colors = ['W', 'White', 'b', undefined].map(
    (moveColor) => parseJosekiNode({ id: 1, boardSize: 9, moveColor }).moveColor,
  )
  expect(colors).toEqual(['white', 'white', 'black', 'black'])
})

test('taps lead along the tree, stones that are taken go, and what was chosen last holds', async () => {
  // White takes the black stone in the corner.
  const tree = node(
    1,
    [0, 0],
    [node(2, [1, 0], [node(3, [4, 4], [node(4, [0, 1], [], { moveColor: 'white' })])], { moveColor: 'white' })],
  )
  const asked: (() => void)[] = []
  const explorer = new JosekiExplorer(
    {
      roots: async (size) => {
        if (size === 19) await new Promise<void>((go) => asked.push(go))
        return size === 19 ? [] : [parseJosekiNode({ ...tree, children: [] })]
      },
      tree: async () => parseJosekiNode(tree),
    },
    { viewer: undefined },
  )
  explorer.start()
  explorer.chooseSize(9)
  await expect.poll(() => explorer.path.length).toBe(1)
  asked[0]!()
  await Promise.resolve()
  expect(explorer.roots).toHaveLength(1)

  explorer.playAt(8, 8)
  for (const [column, row] of [
    [1, 0],
    [4, 4],
    [0, 1],
  ] as const)
    explorer.playAt(column, row)
  expect(explorer.path.map(({ id }) => id)).toEqual([1, 2, 3, 4])
  expect(explorer.stones).toHaveLength(3)
  explorer.back()
  expect(explorer.stones).toHaveLength(3)
  explorer.toStart()
  expect(explorer.stones).toHaveLength(1)
})
