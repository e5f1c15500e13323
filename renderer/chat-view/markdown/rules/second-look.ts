import type { Construct, State, Token } from "micromark-util-types"

export interface Found {
  token: Token
  text: string
  /** The characters around it, if there are any in its line. */
  before: string
  after: string
  /** The two characters ahead of it, as far as its line has them. */
  ahead(): string
  /** All that follows in its line. */
  rest(): string
}

/** A rule of the parser, with a look at what stands around that which it found. What is refused is read as other text. */
export const withSecondLook = (rule: Construct, isMeant: (found: Found) => boolean): Construct => ({
  ...rule,
  tokenize(effects, ok, nok) {
    const { previous } = this
    const look: State = next => {
      const token = this.events.at(-1)![1]
      const ahead = () => {
        const end = token.start
        return this.sliceSerialize({
          start: { ...end, _bufferIndex: Math.max(0, end._bufferIndex - 2) },
          end,
        })
      }
      const rest = () => {
        const start = this.now()
        return this.sliceSerialize({ start, end: { ...start, _index: start._index + 1, _bufferIndex: -1 } })
      }
      const text = this.sliceSerialize(token)
      const found = { token, text, before: characterOf(previous), after: characterOf(next), ahead, rest }
      return isMeant(found) ? ok(next) : nok(next)
    }
    return rule.tokenize.call(this, effects, look, nok)
  },
})

/** The ends of lines and of the text have codes that are no characters. */
const characterOf = (code: number | null) => (code === null || code < 0 ? "" : String.fromCharCode(code))
