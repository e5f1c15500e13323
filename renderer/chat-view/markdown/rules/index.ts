import remarkGfm from "remark-gfm"
import remarkMath from "remark-math"
import type { PluggableList } from "unified"
import { remarkAsterisks } from "./asterisks.ts"
import { delimitUrls } from "./delimit-urls.ts"
import { remarkDirection } from "./direction.ts"
import { remarkDollars } from "./dollars.ts"
import { writeFormulas } from "./formulas.ts"
import { remarkBreaks } from "./lines.ts"
import { remarkNumbers } from "./list-numbers.ts"
import { outsideCode } from "./outside-code.ts"

/** The plug-ins with which the whole page reads Markdown. A single tilde strikes nothing out: "20~25 °C, 40~60 %". */
export const rules: PluggableList = [
  [remarkGfm, { singleTilde: false }],
  remarkMath,
  remarkDollars,
  remarkAsterisks,
  remarkDirection,
  remarkBreaks,
  remarkNumbers,
]

/** Rewrites formulas and URLs that Markdown would misread. */
export const rewriteForParser = (text: string): string =>
  /\\[([$]|\$\$|\$[^$\n]*\||:\/\//.test(text)
    ? outsideCode(text, (piece, before) => writeFormulas(delimitUrls(piece), before))
    : text
