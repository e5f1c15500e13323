import remarkGfm from "remark-gfm"
import type { PluggableList } from "unified"
import { remarkAsterisks } from "./asterisks.ts"
import { delimitUrls } from "./delimit-urls.ts"
import { remarkDirection } from "./direction.ts"
import { remarkFormulas } from "./formulas.ts"
import { remarkBreaks } from "./lines.ts"
import { remarkNumbers } from "./list-numbers.ts"
import { outsideCode } from "./outside-code.ts"
import { protectBars } from "./table-bars.ts"

/** The plug-ins with which the whole page reads Markdown. A single tilde strikes nothing out: "20~25 °C, 40~60 %". */
export const rules: PluggableList = [
  [remarkGfm, { singleTilde: false }],
  remarkFormulas,
  remarkAsterisks,
  remarkDirection,
  remarkBreaks,
  remarkNumbers,
]

/** Rewrites URLs, and formulas in tables, which Markdown would end too late or too early. */
export const rewriteForParser = (text: string): string =>
  /^ *\||:\/\//m.test(text) ? outsideCode(text, marked => protectBars(delimitUrls(marked))) : text
