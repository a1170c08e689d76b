import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { BoardPosition } from '#core/go/board-position.ts'
import { GamePosition } from '#core/go/game-position.ts'
import { type JosekiNode, parseJosekiNode } from '#features/learn/joseki/joseki-service.ts'

const read = (language: string) =>
  JSON.parse(readFileSync(`content/joseki/joseki.${language}.json`, 'utf8')) as Record<string, readonly unknown[]>

/** Every move of a tree must be one that the rules allow. */
function idsIn(at: GamePosition, node: JosekiNode): readonly number[] {
  const next = at.after({ color: node.moveColor, point: { column: node.moveCol, row: node.moveRow } })
  if (!next) throw new Error(`Node ${node.id} cannot be played`)
  return [node.id, ...node.children.flatMap((child) => idsIn(next, child))]
}

test.each(['en', 'ja', 'ko', 'zh', 'zhHant'])('every corner sequence in %s can be played', (language) => {
  const ids = Object.entries(read(language)).flatMap(([size, roots]) =>
    roots.flatMap((root) => idsIn(new GamePosition(new BoardPosition(Number(size)), 'black'), parseJosekiNode(root))),
  )
  expect(ids.length).toBeGreaterThan(2000)
  expect(new Set(ids).size).toBe(ids.length)
})
