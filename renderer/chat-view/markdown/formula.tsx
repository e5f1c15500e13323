import katex from "katex"
import "katex/dist/katex.min.css"
import { memo } from "react"

/** What the typesetter makes of a formula: a transcript shows the same ones again whenever it scrolls. */
const typeset = new Map<string, string>()
const keptFormulas = 500

function toHtml(source: string, displayMode: boolean): string {
  const key = `${displayMode} ${source}`
  const known = typeset.get(key)
  if (known !== undefined) return known
  const html = katex.renderToString(source, { displayMode, throwOnError: false, strict: "ignore" })
  if (typeset.size >= keptFormulas) typeset.clear()
  typeset.set(key, html)
  return html
}

interface FormulaProps {
  source: string
  display: boolean
}

export const Formula = memo(({ source, display }: FormulaProps) => (
  <span
    className={display ? "block overflow-x-auto overflow-y-hidden py-1" : undefined}
    // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter escapes what it is given.
    dangerouslySetInnerHTML={{ __html: toHtml(source, display) }}
  />
))

/** A formula that is still being written: half of one can't be typeset. */
export function UnfinishedFormula({ source }: { source: string }) {
  return <span className="block py-1 text-center font-mono text-[12px] text-muted">{source}</span>
}
