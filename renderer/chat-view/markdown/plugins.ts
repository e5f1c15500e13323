import remarkGfm from "remark-gfm"
import remarkMath from "remark-math"
import type { PluggableList } from "unified"
import { remarkDirection } from "./direction.ts"
import { remarkEmphasis, remarkNoEmphasis } from "./emphasis.ts"
import { remarkBreaks } from "./lines.ts"
import { remarkNumbers } from "./list-numbers.ts"
import { remarkPrices } from "./prices.ts"

/** What is Markdown here, for everything that reads it. One tilde strikes nothing out: "20~25 °C, 40~60 %". */
export const plugins: PluggableList = [
  [remarkGfm, { singleTilde: false }],
  remarkMath,
  remarkPrices,
  remarkEmphasis,
  remarkNoEmphasis,
  remarkDirection,
  remarkBreaks,
  remarkNumbers,
]
