import { describe, expect, it } from 'vitest'
import { parseViewer, viewerCanInspectProblems, viewerDisplayLabel } from './viewer.ts'

describe('a viewer', () => {
  it('needs no more than an id', () => {
    expect(parseViewer({ id: 42 })).toMatchObject({
      id: '42',
      displayName: undefined,
      profileVersion: 0,
      rankVersion: 0,
      profileCompleted: false,
      internalTester: false,
      emailVerified: true,
      recoverable: true,
    })
  })

  it.each([
    ['profileVersion', '7', 7],
    ['profileVersion', 7.5, 0],
    ['profileVersion', 'seven', 0],
    ['profileCompleted', 'true', true],
    ['profileCompleted', 'TRUE', false],
    ['profileCompleted', 1, false],
    ['internalTester', 'true', false],
    ['emailVerified', 'false', true],
    ['emailVerified', false, false],
    ['id', '  ', ''],
  ])('reads %s %j as %j', (field, value, read) => {
    expect(parseViewer({ id: 'a', [field]: value })).toHaveProperty(field, read)
  })

  it('has capabilities, each once', () => {
    const capabilities = (list: unknown) => parseViewer({ internalCapabilities: list })
    expect([...capabilities(['PROBLEM_INSPECT', ' PROBLEM_INSPECT ', '']).internalCapabilities]).toHaveLength(1)
    expect(viewerCanInspectProblems(capabilities([' PROBLEM_INSPECT ']))).toBe(true)
    expect(viewerCanInspectProblems(capabilities(null))).toBe(false)
    expect(() => capabilities('PROBLEM_INSPECT')).toThrow()
  })

  it('is a player until there is a name', () => {
    expect(viewerDisplayLabel(parseViewer({ displayName: ' ' }))).toBe('Player')
  })

  it('is an object', () => {
    expect(() => parseViewer(null)).toThrow('Authentication response is missing user')
  })
})
