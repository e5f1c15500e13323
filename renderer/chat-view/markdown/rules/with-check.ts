import type { Construct, State, Token } from "micromark-util-types"

export interface Found {
  token: Token
  text: string
  /** The characters before and after `text`. Empty at the start and the end of a line. */
  before: string
  after: string
  /** Returns what follows `text` in its line. */
  rest(): string
}

/**
 * Adds a check to a rule of the Markdown parser, which also sees the text around what the rule has found. What
 * `isMeant` rejects is read as ordinary text.
 */
export const withCheck = (rule: Construct, isMeant: (found: Found) => boolean): Construct => ({
  ...rule,
  tokenize(effects, ok, nok) {
    const { previous } = this
    const look: State = next => {
      const token = this.events.at(-1)![1]
      const rest = () => {
        const start = this.now()
        return this.sliceSerialize({ start, end: { ...start, _index: start._index + 1, _bufferIndex: -1 } })
      }
      const text = this.sliceSerialize(token)
      const found = {
        token,
        text,
        before: characterOf(previous),
        after: characterOf(next),
        rest,
      }
      return isMeant(found) ? ok(next) : nok(next)
    }
    return rule.tokenize.call(this, effects, look, nok)
  },
})

/** Line ends have negative codes, and the end of the text has null. */
const characterOf = (code: number | null) => (code === null || code < 0 ? "" : String.fromCharCode(code))
