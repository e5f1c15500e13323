import type { Construct, Extension } from "micromark-util-types"
import type { Processor } from "unified"
import { withCheck } from "./with-check.ts"

const dollar = 36

/**
 * What is a formula in any context: it begins with a LaTeX command, or has one and a space at both ends. Examples are
 * "3$\times$4" and "step 1 $ x = \frac{1}{2} $".
 */
const surelyFormula = /^\$(?:\\[a-z].*\S|\s.*\\[a-z].*\s)\$$/is

/**
 * Finds two dollars that aren't those of a formula, by what is between them and the characters around them. The dollars
 * of a formula touch it, or both have a space.
 */
const notFormula = [
  // "$5 and $6"
  /\$\d$/,
  // "R$ 50", "US$20"
  /^[A-Z]\$\s?\d/,
  // "$5, see `$PRICE`"
  /`/,
  // The second dollar belongs to what follows: "$HOME and $PATH", "$HOME/$NAME", "«$A» and «$B»", "%1$s of %2$s".
  /^.?\$\S.*(?:[\s„«({/]|(?<!\w)["“]|%\d+)\$.?$/s,
  // The first dollar belongs to what precedes it: "2 M$ ou 3 M$", "Preis in $: 5, in US-$: 6".
  /^.?\$[,;:)]?\s.*\S\$.?$/s,
  // Both dollars have a space, and there are words or amounts between them: "3 Mio. $ bis 5 Mio. $", "$ 5 y $ 6". The
  // formulas "$ x + 1 $" and "$ ABC $" don't match.
  /^.?\$\s(?!.*[\\^_=]).*(?:(?![A-Z]{3})\p{L}{3}|\d\s\S+\s\$)/su,
]

/**
 * The same for a first dollar that follows an amount. These patterns get the two characters before it, but none after
 * the second dollar.
 */
const notFormulaAfterAmount = [
  // "5 $ à 10 $", "5$, 6$", "5$US et 6$US"
  /\d\s?\$(?:US|CA)?[\s,;:)]/,
  // "5$-10$", "5$/mes, 50$/año", "50k$/an, 60k$/an", "10万$、20万$"
  /\d[kM万亿億만]?\$[^\w\\^(|].*\d[kM万亿億만]?\$$/s,
]

/**
 * Keeps prices and variables from becoming formulas. To be used after `remarkMath`, which takes anything between two
 * dollars for a formula. `writeFormulas` changes the text before that.
 */
export function remarkDollars(this: Processor): void {
  const { micromarkExtensions = [] } = this.data() as { micromarkExtensions?: Extension[] }
  for (const { text } of micromarkExtensions) {
    const formula = text?.[dollar] as Construct | undefined
    if (!text || !formula) continue
    text[dollar] = withCheck(
      formula,
      ({ text, before, after, precedingTwo }) =>
        text.startsWith("$$") ||
        surelyFormula.test(text) ||
        !(
          notFormula.some(pattern => pattern.test(before + text + after)) ||
          notFormulaAfterAmount.some(pattern => pattern.test(precedingTwo() + text))
        ),
    )
  }
}
