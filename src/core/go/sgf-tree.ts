import { SgfReplayException } from './sgf-replay-exception.ts'

export interface SgfNode {
  readonly properties: ReadonlyMap<string, readonly string[]>
  readonly children: readonly SgfNode[]
}

const limits = { text: 2_097_152, depth: 256, nodes: 4096, values: 8192, value: 262_144 }

/** The tree of the one game in an SGF text. */
export function parseSgfTree(text: string): SgfNode {
  return new SgfParser(text).parse()
}

/** A node and the main line that follows it. */
export function* firstChildChain(root: SgfNode): Generator<SgfNode> {
  for (let node: SgfNode | undefined = root; node; node = node.children[0]) yield node
}

interface GrowingNode extends SgfNode {
  readonly properties: Map<string, string[]>
  readonly children: GrowingNode[]
}

class SgfParser {
  private at = 0
  private nodes = 0
  private values = 0

  constructor(private readonly text: string) {}

  parse(): SgfNode {
    if (this.text.trim() === '') fail('SGF is empty')
    if (this.text.length > limits.text) fail('SGF is too large')
    const root = this.readGameTree(1)
    this.match(whitespace)
    if (this.at < this.text.length) fail('Only one SGF game tree is allowed')
    return root
  }

  private readGameTree(depth: number): GrowingNode {
    if (depth > limits.depth) fail('SGF is too deep')
    this.expect('(')
    if (!this.comes(';')) fail('Game tree must contain a node')
    const root = this.readNode()
    let last = root
    while (this.comes(';')) {
      const next = this.readNode()
      last.children.push(next)
      last = next
    }
    while (this.comes('(')) last.children.push(this.readGameTree(depth + 1))
    this.expect(')')
    return root
  }

  private readNode(): GrowingNode {
    this.expect(';')
    if (++this.nodes > limits.nodes) fail('Too many SGF nodes')
    const properties = new Map<string, string[]>()
    for (let name = this.readIdentifier(); name !== undefined; name = this.readIdentifier()) {
      if (!this.comes('[')) fail(`Property ${name} has no value`)
      const values = properties.get(name) ?? []
      properties.set(name, values)
      while (this.comes('[')) values.push(this.readValue())
    }
    return { properties, children: [] }
  }

  private readIdentifier(): string | undefined {
    this.match(whitespace)
    return this.match(identifier)?.[0]
  }

  private readValue(): string {
    this.expect('[')
    let value = ''
    for (let part = this.match(valuePart); part; part = this.match(valuePart)) {
      const [, plain, escaped, lineBreak] = part
      value += plain ?? escaped?.replace(/\\(.)/gs, '$1') ?? (lineBreak ? '\n' : '')
      if (value.length > limits.value) fail('Property value too large')
    }
    if (this.text[this.at] !== ']') fail('Unclosed property value')
    if (++this.values > limits.values) fail('Too many property values')
    this.at++
    return value
  }

  /** Whether this character is next, after white space. */
  private comes(character: string): boolean {
    this.match(whitespace)
    return this.text[this.at] === character
  }

  private expect(character: string): void {
    if (!this.comes(character)) fail(`Expected ${character}`)
    this.at++
  }

  /** What the pattern finds right here; reading goes on behind it. */
  private match(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = this.at
    const match = pattern.exec(this.text)
    if (match) this.at = pattern.lastIndex
    return match
  }
}

const whitespace = /[\t\n\r ]+/y
const identifier = /[A-Z]+/y
/** Plain text, escaped characters, a line break, or escaped line breaks, which join two lines. */
const valuePart = /([^\]\\\r]+)|((?:\\[^\r\n]){1,500})|(\r\n?)|(?:\\(?:\r\n?|\n)){1,500}/y

function fail(message: string): never {
  throw new SgfReplayException('malformedSgf', message)
}
