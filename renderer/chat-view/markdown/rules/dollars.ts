import type { Construct, Extension } from "micromark-util-types"
import type { Processor } from "unified"
import { withSecondLook } from "./second-look.ts"

const dollar = 36

/** Two dollars and what lies between them, with the characters around them, where they are no formula. */
const noFormulas = [
  // "$5 and $6"
  /\$\d$/,
  // "R$ 50", "US$20"
  /^[A-Z]\$\s?\d/,
  // "$5, see `$PRICE`"
  /`/,
  // The second one begins something of its own: "$HOME and $PATH", "$HOME/$NAME", "«$A» and «$B»", "%1$s of %2$s".
  /^.?\$\S.*(?:[\s„«({/]|(?<!\w)["“]|%\d+)\$.?$/s,
]

/** To be used after the plug-in for formulas, which takes whatever stands between two dollars for one. */
export function remarkDollars(this: Processor): void {
  const { micromarkExtensions = [] } = this.data() as { micromarkExtensions?: Extension[] }
  for (const { text } of micromarkExtensions) {
    const formula = text?.[dollar] as Construct | undefined
    if (!text || !formula) continue
    text[dollar] = withSecondLook(
      formula,
      ({ text, before, after }) =>
        text.startsWith("$$") || !noFormulas.some(pattern => pattern.test(before + text + after)),
    )
  }
}
