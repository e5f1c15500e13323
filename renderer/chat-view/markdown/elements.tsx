import { type ComponentProps, isValidElement, type ReactNode } from "react"
import type { Components } from "react-markdown"
import { Formula } from "./formula.tsx"
import "./markdown.css"

/** Inline code, formulas, and the text of a code block. */
function Code({ className = "", children }: { className?: string; children?: ReactNode }) {
  if (className.includes("language-math")) {
    return <Formula source={String(children).trim()} display={className.includes("math-display")} />
  }
  return <code className={className}>{children}</code>
}

/** A formula on lines of its own comes as a code block. */
function Preformatted({ children }: { children?: ReactNode }) {
  const { className = "" } = isValidElement<ComponentProps<"code">>(children) ? children.props : {}
  return className.includes("language-math") ? children : <pre>{children}</pre>
}

/** What looks the same wherever Markdown is shown. Links and pictures depend on the place. */
export const baseElements: Components = {
  code: Code,
  pre: Preformatted,
  table: ({ children }) => (
    <div className="table-frame">
      <table>{children}</table>
    </div>
  ),
}
