import { attention } from "micromark-core-commonmark"
import type { Extension } from "micromark-util-types"
import type { Processor } from "unified"
import { type Found, withSecondLook } from "./second-look.ts"

const asterisk = 42
const underscore = 95

/** Of the languages that put no blanks between words, and the wide punctuation. */
const unspaced =
  /[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Hang}\p{scx=Thai}\p{scx=Laoo}\p{scx=Khmr}\p{scx=Mymr}\uff00-\uffef]/u

/** No bold words begin so: these asterisks hide what stands before them, as in "张**、李**". */
const neverFirst = /[,;、，。；：！？）》」』】”]/

/** "单价*数量*税率", "120*80*60 cm", but not "在*Nature*上". */
const factors = /^(?![a-z]\p{Script=Han}|\p{Script=Han}[a-z])[\p{L}\p{N})）%][\p{L}\p{N}(]$/iu

/** Arabic and others write "and" and "the" in one word with what follows, which may be bold. */
const withinWord = /^[\p{sc=Latn}\p{sc=Cyrl}\d]{2}$/u
const restOfWord = /^[\p{sc=Latn}\p{sc=Cyrl}\d]+\*/u

/**
 * Markdown tells by the blanks around marks whether they begin or end bold and italic words. That is wrong where a
 * language has none, and would take signs away from "x**2 + y**2". Whatever isn't said here stays as Markdown has it.
 */
function roleOf({ text, before, after, rest }: Found): { opens?: boolean; closes?: boolean } {
  const around = before + after
  // "@_name_" is somebody else than "@name".
  if (text.startsWith("_")) return before === "@" ? { opens: false } : {}
  // "138****5678、139****1234"
  if (text.length > 3) return { opens: false, closes: false }
  if (text.length === 1) return factors.test(around) ? { opens: false } : {}
  // "**注意：**如有"
  if (unspaced.test(around))
    return { opens: after.trim() !== "" && !neverFirst.test(after), closes: before.trim() !== "" }
  // "f**k this s**t", but a part of a word or number can be bold: "1844**1615**".
  if (withinWord.test(around)) return { opens: restOfWord.test(rest()), closes: !/\d\d/.test(around) }
  return {}
}

const marks = withSecondLook(attention, found => {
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
