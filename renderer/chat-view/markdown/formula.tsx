import katex from "katex"
import "katex/dist/katex.min.css"
import { memo } from "react"
import { remember } from "./remember.ts"

const typesetter = (displayMode: boolean) =>
  remember(500, source =>
    katex.renderToString(source, { displayMode, throwOnError: false, strict: "ignore" }),
  )
const typeset = { inline: typesetter(false), display: typesetter(true) }

interface FormulaProps {
  source: string
  display: boolean
}

export const Formula = memo(({ source, display }: FormulaProps) => (
  <span
    className={display ? "block overflow-x-auto overflow-y-hidden py-1" : undefined}
    // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter escapes what it is given.
    dangerouslySetInnerHTML={{ __html: typeset[display ? "display" : "inline"](source) }}
  />
))

/** A formula that is still being written: half of one can't be typeset. */
export function UnfinishedFormula({ source }: { source: string }) {
  return <span className="block py-1 text-center font-mono text-[12px] text-muted">{source}</span>
}
