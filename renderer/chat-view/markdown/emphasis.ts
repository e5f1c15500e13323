import type { Nodes, Root } from "mdast"
import { attention } from "micromark-core-commonmark"
import type { Construct, Extension, State } from "micromark-util-types"
import type { Processor } from "unified"
import { change } from "./lines.ts"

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

/** No bold words begin so: these asterisks hide what stands before them, as in "张**、李**". */
const neverFirst = /[,;、，。；：！？）》」』】”]/

/** "单价*数量*税率", but not "在*Nature*上". */
const factors = /^(?![a-z]\p{Script=Han}|\p{Script=Han}[a-z])[\p{L}\p{N})）%][\p{L}\p{N}(]$/iu

/** Not a single asterisk: that is more often a file's ending ("支持*.jpg、*.png") or a sign of multiplication. */
const tokenize: Construct["tokenize"] = function (effects, ok, nok) {
  const { previous } = this
  const accept: State = next => {
    const marks = this.events.at(-1)![1]
    const length = marks.end.offset - marks.start.offset
    const [before, after] = [characterOf(previous), characterOf(next)]
    if (length > 3 || /\d\d/.test(before + after)) {
      // "138****5678、139****1234", "120*80*60 cm"
      marks._open = false
      marks._close = false
    } else if (length > 1 && unspaced.test(before + after)) {
      marks._open = after.trim() !== "" && !neverFirst.test(after)
      marks._close = before.trim() !== ""
    } else if (length === 1 && factors.test(before + after)) marks._open = false
    return ok(next)
  }
  return attention.tokenize.call(this, effects, accept, nok)
}

/** The ends of lines and of the text have codes that are no characters. */
const characterOf = (code: number | null) => (code === null || code < 0 ? "" : String.fromCharCode(code))

/**
 * Bold words begin within another one only in languages that write "and" or "the" so. "@_name_" belongs to somebody
 * else than "@name".
 */
const noMarks = /(?<=[\p{sc=Latn}\p{sc=Cyrl}\d]\**)\*+[\p{sc=Latn}\p{sc=Cyrl}\d][^*]*\s|(?<=@)_/uy

/** Hidden letters, powers and names of accounts keep their signs: "f**k this s**t", "x**2 + y**2". */
export const remarkNoEmphasis = () => (tree: Root, file: { toString(): string }) => {
  const source = String(file)
  change(tree, (node): Nodes[] | undefined => {
    if (node.type !== "strong" && node.type !== "emphasis") return
    const start = node.position!.start.offset!
    noMarks.lastIndex = start
    if (!noMarks.test(source)) return
    const marks = {
      type: "text",
      value: source.slice(start, start + (node.type === "strong" ? 2 : 1)),
    } as const
    return [marks, ...node.children, marks]
  })
}
