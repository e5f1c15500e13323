import type { Construct, Extension, State } from "micromark-util-types"
import type { Processor } from "unified"

const dollar = 36

/**
 * A dollar before an amount begins no formula, though another one follows: "$5 and $6". Nor does one in a placeholder.
 * To be used after the plug-in for formulas, which takes whatever stands between two dollars.
 */
export function remarkPrices(this: Processor): void {
  const { micromarkExtensions = [] } = this.data() as { micromarkExtensions?: Extension[] }
  for (const { text } of micromarkExtensions) {
    const formula = text?.[dollar] as Construct | undefined
    if (text && formula) text[dollar] = { ...formula, tokenize: withoutPrices(formula.tokenize) }
  }
}

const withoutPrices = (tokenize: Construct["tokenize"]): Construct["tokenize"] =>
  function (effects, ok, nok) {
    const { previous } = this
    const accept: State = next => {
      const formula = this.sliceSerialize(this.events.at(-1)![1])
      return isBetweenPrices(formula, previous, next) ? nok(next) : ok(next)
    }
    return tokenize.call(this, effects, accept, nok)
  }

/** `previous` and `next` are the codes of the characters around it. */
function isBetweenPrices(formula: string, previous: number | null, next: number | null): boolean {
  if (formula.startsWith("$$")) return false
  const isFollowedByDigit = next !== null && next >= 48 && next <= 57
  // "R$ 50", "US$20".
  const isCurrency = previous !== null && previous >= 65 && previous <= 90 && /^\$\s?\d/.test(formula)
  // Texts of applications, and variables: %1$s of %2$s, "$FIRST" and "$LAST", $HOME/$NAME.
  const isPlaceholder = /(?:%\d+|[„«({/]|(?<!\w)["“])\$$/.test(formula)
  // Of code in the text, the second dollar would be the beginning: "$5, see `$PRICE`".
  const isBeforeNext = formula.includes("`") || /^\$\S.*\s\$$/s.test(formula)
  return isFollowedByDigit || isCurrency || isPlaceholder || isBeforeNext
}
