import { attention } from "micromark-core-commonmark"
import type { Construct, Extension, State } from "micromark-util-types"
import type { Processor } from "unified"

const asterisk = 42

/** Of the languages that put no blanks between words, and the wide punctuation. */
const unspaced =
  /[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Hang}\p{scx=Thai}\p{scx=Laoo}\p{scx=Khmr}\p{scx=Mymr}\uff00-\uffef]/u

/**
 * Markdown tells by the blanks whether asterisks begin or end bold words. Where a language has none, "**注意：**如有" would
 * keep its asterisks, and make bold what follows up to the next ones.
 */
export function remarkEmphasis(this: Processor): void {
  const data = this.data() as { micromarkExtensions?: Extension[] }
  data.micromarkExtensions = [
    ...(data.micromarkExtensions ?? []),
    { text: { [asterisk]: { ...attention, tokenize } } },
  ]
}

/** Only two asterisks: a single one is more often a file's ending ("支持*.jpg、*.png") or a sign of multiplication. */
const tokenize: Construct["tokenize"] = function (effects, ok, nok) {
  const { previous } = this
  const accept: State = next => {
    const marks = this.events.at(-1)![1]
    const isBold = marks.end.offset - marks.start.offset === 2
    if (isBold && [previous, next].some(code => unspaced.test(characterOf(code)))) {
      marks._open = characterOf(next).trim() !== ""
      marks._close = characterOf(previous).trim() !== ""
    }
    return ok(next)
  }
  return attention.tokenize.call(this, effects, accept, nok)
}

/** The ends of lines and of the text have codes that are no characters. */
const characterOf = (code: number | null) => (code === null || code < 0 ? "" : String.fromCharCode(code))
