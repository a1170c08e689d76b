import { readdirSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { ask, startTestServer } from '../server/testing/server.ts'
import { ownEngineTable } from '../src/core/engine/own-engine.ts'
import { realGames } from '../src/core/go/fixtures/records.ts'
import { readSgf } from '../src/core/go/sgf-reader.ts'
import { findBrowser } from '../tools/browser.mjs'
import type { Figures } from '../tools/figure.ts'

const visits = 200
/** Positions of a game on 19 lines, each looked at once. */
const moments = [30, 60, 90, 120, 150, 180]
const record = readSgf(realGames.get('game-001.sgf')!)

/** What is measured in a page with the engine's own worker, on the app as it is served. */
async function look(
  [worker, weights]: readonly [string, string],
  { moves, moments, visits }: { moves: [number, number, number][]; moments: number[]; visits: number },
): Promise<number> {
  const engine = new Worker(worker, { type: 'module' })
  const answer = (message: unknown) =>
    new Promise<unknown[]>((resolve, reject) => {
      engine.onmessage = ({ data }) => resolve(data)
      engine.onerror = ({ message }) => reject(new Error(message))
      engine.postMessage(message)
    })
  await answer([await (await fetch(weights)).blob(), null, 2, 16])
  let time = 0
  let played = 0
  await answer([1, 1, 19, 7.5, 'chinese'])
  for (const moment of moments) {
    for (; played < moment; played++) await answer([2, 1, ...moves[played]!])
    const start = performance.now()
    await answer([7, 1, moment % 2 ? 2 : 1, visits, 0, 5])
    time += performance.now() - start
  }
  engine.terminate()
  return (1000 * visits * moments.length) / time
}

async function inBrowser(): Promise<number> {
  const server = await startTestServer()
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const page = await browser.newPage()
    await page.goto(`http://localhost:${server.home.port}`)
    const worker = readdirSync('dist/static').find((file) => /^engine\.worker.*\.js$/.test(file))
    const { data } = await ask(server.home, 'query offlineWeights { offlineWeights { grades { url } } }')
    const files = [`/static/${worker}`, new URL(data.grades[0].url).pathname]
    const moves = record.moves.map(({ color, point }) => [
      color === 'black' ? 1 : 2,
      point?.column ?? -1,
      point?.row ?? -1,
    ])
    const asked = JSON.stringify([files, { moves, moments, visits }])
    // What runs this file names its functions with a helper that the page lacks.
    return await page.evaluate(`{ const __name = (it) => it; (${look})(...${asked}) }`)
  } finally {
    await browser.close()
    await server.close()
  }
}

async function inNode(): Promise<number> {
  const table = ownEngineTable()
  await table.prepare()
  let time = 0
  for (const moment of moments) {
    const moves = record.moves.slice(0, moment)
    time += (await table.ask({ ...record, moves }, async (engine) => {
      const start = performance.now()
      await engine.analyse('black', visits, 5)
      return performance.now() - start
    }))!
  }
  await table.close()
  return (1000 * visits * moments.length) / time
}

export const figures: Figures = {
  'engine.browser-visits': async () => ({ value: await inBrowser(), unit: '/s' }),
  'engine.node-visits': async () => ({ value: await inNode(), unit: '/s' }),
}
