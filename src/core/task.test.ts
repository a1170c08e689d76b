import { expect, it } from 'vitest'
import { Task } from './task.ts'

it('does one thing at a time, by its name', async () => {
  const task = new Task<'saving' | 'sending'>()
  const runs = [task.run(async () => {}, 'saving'), task.run(async () => {}, 'sending')]
  expect(task.running).toBe('saving')
  expect(await Promise.all(runs)).toEqual([true, false])
  expect(task.isRunning).toBe(false)
})

it('keeps why it came to nothing until the next run', async () => {
  const task = new Task()
  const error = new Error('No')
  expect(await task.run(() => Promise.reject(error))).toBe(false)
  expect(task.error).toBe(error)
  expect(await task.run(async () => false)).toBe(false)
  expect(task.error).toBeUndefined()
})

it('calls nobody back who has left, and everybody who came again', async () => {
  const task = new Task()
  const left = task.run(async () => {})
  task.leave()
  expect(await left).toBe(false)
  expect(await task.run(async () => {})).toBe(true)
})
