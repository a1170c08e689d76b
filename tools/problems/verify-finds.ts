import { readFileSync, writeFileSync } from 'node:fs'
import { Solver } from '#server/problems/solving/solver.ts'
import type { Stored } from '#server/problems/solving/stored.ts'
import { faultOf } from './verify.ts'

// Keeps the finds of make.ts that are right when they are worked out again: verify-finds.ts INPUT OUTPUT [PART PARTS]
const [input, output, part = '0', parts = '1'] = process.argv.slice(2) as string[]
const solver = new Solver(19)
const lines = readFileSync(input!, 'utf8')
  .split('\n')
  .filter((line, index) => line.endsWith('}') && index % Number(parts) === Number(part))
const right = lines.filter((line) => !faultOf(solver, JSON.parse(line) as Stored))
writeFileSync(output!, right.map((line) => `${line}\n`).join(''))
console.log(`${right.length} of ${lines.length} are right`)
