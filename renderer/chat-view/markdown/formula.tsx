import katex from "katex"
// Chemical formulas, such as "\ce{H2O}".
import "katex/contrib/mhchem"
import "katex/dist/katex.min.css"
import { memo } from "react"
import { cacheByText } from "./cache-by-text.ts"

/**
 * Escapes characters where models forget it: "\text{unit_price}" would be an error, and all that follows "20%" a
 * comment.
 */
const escapeCharacters = (source: string) => source.replace(/(?<=\\text\{[^{}$\\]{0,100})_|(?<=\d)%/g, "\\$&")

/** Characters. KaTeX takes 0.2 s for some formulas of this length, and four times as long for twice the length. */
const maxLength = 20_000

const typesetter = (displayMode: boolean) =>
  cacheByText(500, source => {
    if (source.length > maxLength) return null
    try {
      return katex.renderToString(escapeCharacters(source), {
        displayMode,
        throwOnError: false,
        strict: "ignore",
        // A new object for each formula, since "\gdef" in one changes it.
        macros: { "\\mbox": "\\text" },
      })
    } catch {
      // KaTeX overflows the stack if a formula is nested too deeply. That must not crash the page.
      return null
    }
  })
const typeset = { inline: typesetter(false), display: typesetter(true) }

interface FormulaProps {
  source: string
  display: boolean
}

export const Formula = memo(({ source, display }: FormulaProps) => {
  const html = typeset[display ? "display" : "inline"](source)
  if (html === null) return <code>{source}</code>
  return (
    <span
      className={display ? "block overflow-x-auto overflow-y-hidden py-1" : undefined}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter escapes what it is given.
      dangerouslySetInnerHTML={{ __html: html }}
    />
  )
})

/** The source of a formula that is still being written: half a formula can't be typeset. */
export function UnfinishedFormula({ source }: { source: string }) {
  return <span className="block py-1 text-center font-mono text-[12px] text-muted">{source}</span>
}
