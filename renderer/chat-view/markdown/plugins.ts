import remarkGfm from "remark-gfm"
import remarkMath from "remark-math"
import { remarkPrices } from "./prices.ts"

/** What is Markdown here, for everything that reads it. */
export const plugins = [remarkGfm, remarkMath, remarkPrices]
