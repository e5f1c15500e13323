import { attention } from "micromark-core-commonmark"
import type { Extension } from "micromark-util-types"
import type { Processor } from "unified"
import { type Found, withCheck } from "./with-check.ts"

const asterisk = 42
const underscore = 95

/** Characters of languages that put no spaces between words, and full-width punctuation. */
const unspaced =
  /[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Hang}\p{scx=Thai}\p{scx=Laoo}\p{scx=Khmr}\p{scx=Mymr}\uff00-\uffef]/u

/** Bold text never begins with these. Asterisks before them hide a part of a name: "张**、李**". */
const neverFirst = /[,;、，。；：！？）》」』】”]/

/**
 * What stands on both sides of a multiplication sign. Finds it in "单价*数量*税率" and "120*80*60 cm", but not in
 * "在*Nature*上".
 */
const factors = /^(?![a-z]\p{Script=Han}|\p{Script=Han}[a-z])[\p{L}\p{N})）%][\p{L}\p{N}(]$/iu

/**
 * Only Latin and Cyrillic: Arabic and others write "and" and "the" in one word with what follows, which can be bold.
 */
const withinWord = /^[\p{sc=Latn}\p{sc=Cyrl}\d]{2}$/u
const restOfWord = /^[\p{sc=Latn}\p{sc=Cyrl}\d]+\*/u

/**
 * Decides whether marks open or close bold and italic text. Markdown goes by the spaces around them, which is wrong for
 * languages without spaces, and would remove signs from "x**2 + y**2". Where this is undefined, Markdown decides.
 */
function roleOf({ text, before, after, rest }: Found): { opens?: boolean; closes?: boolean } {
  const around = before + after
  // Underscores can belong to a name: "@_name_" is somebody else than "@name".
  if (text.startsWith("_")) return before === "@" ? { opens: false } : {}
  // Hidden digits: "138****5678、139****1234".
  if (text.length > 3) return { opens: false, closes: false }
  if (text.length === 1) return factors.test(around) ? { opens: false } : {}
  // No spaces are needed: "**注意：**如有".
  if (unspaced.test(around))
    return { opens: after.trim() !== "" && !neverFirst.test(after), closes: before.trim() !== "" }
  // "f**k this s**t", but a part of a word or number can be bold: "1844**1615**".
  if (withinWord.test(around)) return { opens: restOfWord.test(rest()), closes: !/\d\d/.test(around) }
  return {}
}

const marks = withCheck(attention, found => {
  const { opens, closes } = roleOf(found)
  found.token._open = opens ?? found.token._open
  found.token._close = closes ?? found.token._close
  return true
})

export function remarkAsterisks(this: Processor): void {
  const data = this.data() as { micromarkExtensions?: Extension[] }
  const { micromarkExtensions = [] } = data
  data.micromarkExtensions = [...micromarkExtensions, { text: { [asterisk]: marks, [underscore]: marks } }]
}
