import { readFileSync, writeFileSync } from 'node:fs'
import type { Stored } from '#server/problems/stored.ts'
import { Judge } from './judge.ts'
import { faultOf } from './verify.ts'

// Works the finds of make.ts out again, adds right answers that they lack, and keeps those without a fault: verify-finds.ts INPUT OUTPUT [PART PARTS]
const [input, output, part = '0', parts = '1'] = process.argv.slice(2) as string[]
const judge = new Judge()
const lines = readFileSync(input!, 'utf8')
  .split('\n')
  .filter((line, index) => line.endsWith('}') && index % Number(parts) === Number(part))
const right = lines.flatMap((line) => {
  const found = JSON.parse(line) as Stored
  const tree = judge.complete(found)
  return tree && !faultOf(judge, { ...found, tree }) ? [{ ...found, tree }] : []
})
writeFileSync(output!, right.map((found) => `${JSON.stringify(found)}\n`).join(''))
console.log(`${right.length} of ${lines.length} are right`)
