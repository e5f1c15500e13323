import type { ComponentProps, ReactNode } from "react"
import { useTranslation } from "react-i18next"
import type { Components } from "react-markdown"
import { Formula, UnfinishedFormula } from "./formula.tsx"
import "./markdown.css"

/** Inline code, formulas, and the text of a code block. */
function Code({ className = "", children }: { className?: string; children?: ReactNode }) {
  // Leaves code in the language "mathematica". A code block in the language "math" is a formula, as on GitHub.
  if (/\blanguage-math\b/.test(className)) {
    const source = String(children ?? "").trim()
    if (className.includes("unfinishedFormula")) return <UnfinishedFormula source={source} />
    return <Formula source={source} display={!className.includes(" formula")} />
  }
  return <code className={className}>{children}</code>
}

/** The checkbox of an item in a task list. */
function TaskCheckbox({ checked }: ComponentProps<"input">) {
  const { t } = useTranslation("chat")
  return <input type="checkbox" disabled checked={checked} aria-label={t("acp.completed")} />
}

/** Makes an element focusable by keyboard if it scrolls. Newer browsers do so by default. */
function makeFocusable(frame: HTMLElement | null) {
  if (frame && frame.scrollWidth > frame.clientWidth) frame.tabIndex = 0
}

/**
 * The elements that look the same wherever Markdown is shown. How links and images are rendered depends on the place.
 */
export const baseElements: Components = {
  code: Code,
  input: TaskCheckbox,
  // LibreOffice would paste a <del> as ordinary text.
  del: "s",
  table: ({ children, dir }) => (
    <div ref={makeFocusable} className="table-frame" dir={dir}>
      <table>{children}</table>
    </div>
  ),
}
