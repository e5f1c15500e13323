import type { Construct, Extension } from "micromark-util-types"
import type { Processor } from "unified"
import { withSecondLook } from "./second-look.ts"

const dollar = 36

/**
 * A formula's dollars touch it, or both have a blank. These are two that are none, with what lies between them and the
 * characters around them.
 */
const noFormulas = [
  // "$5 and $6"
  /\$\d$/,
  // "R$ 50", "US$20"
  /^[A-Z]\$\s?\d/,
  // "$5, see `$PRICE`"
  /`/,
  // The second one begins something of its own: "$HOME and $PATH", "$HOME/$NAME", "«$A» and «$B»", "%1$s of %2$s".
  /^.?\$\S.*(?:[\s„«({/]|(?<!\w)["“]|%\d+)\$.?$/s,
  // The first one ends something: "2 M$ ou 3 M$", "Preis in $: 5, in US-$: 6"
  /^.?\$[,;:)]?\s.*\S\$.?$/s,
  // Where both have a blank, as in "$ x + 1 $", words and amounts are none: "3 Mio. $ bis 5 Mio. $", "$ 5 y $ 6"
  /^.?\$\s(?!.*[\\^_=]).*(?:\p{L}{3}|\d\s\S+\s\$)/su,
]

/** The same for what follows an amount, with the two characters ahead. */
const noFormulasAfterAmounts = [
  // "5 $ à 10 $", "5$, 6$"
  /\d\s?\$[\s,;:)]/,
  // "5$-10$", "5$/mes, 50$/año"
  /\d\$[^\w\\^(].*\d\$$/,
]

/** To be used after the plug-in for formulas, which takes whatever stands between two dollars for one. */
export function remarkDollars(this: Processor): void {
  const { micromarkExtensions = [] } = this.data() as { micromarkExtensions?: Extension[] }
  for (const { text } of micromarkExtensions) {
    const formula = text?.[dollar] as Construct | undefined
    if (!text || !formula) continue
    text[dollar] = withSecondLook(
      formula,
      ({ text, before, after, ahead }) =>
        text.startsWith("$$") ||
        !(
          noFormulas.some(pattern => pattern.test(before + text + after)) ||
          noFormulasAfterAmounts.some(pattern => pattern.test(ahead() + text))
        ),
    )
  }
}
