import { type ComponentProps, isValidElement, type ReactNode } from "react"
import type { Components } from "react-markdown"
import { Formula } from "../../chat-view/markdown/formula.tsx"
import { MarkdownText } from "../../chat-view/markdown/markdown-text.tsx"
import { Picture } from "../../chat-view/markdown/picture.tsx"
import { cx } from "../../ui/cx.ts"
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

export const markdownElements: Components = {
  code: Code,
  pre: Preformatted,
  // Where a link leads is for the agent to say in words: nothing here opens an address.
  a: ({ children }) => children,
  img: ({ src, alt }) => <Picture source={src} alt={alt} />,
  table: ({ children }) => (
    <div className="table-frame">
      <table>{children}</table>
    </div>
  ),
}

export interface MarkdownProps {
  text: string
  /** Names of addresses that the text uses, when it is a piece of a longer one. */
  addresses?: string
  /** The text above it belongs to it: its first block keeps its distance. */
  isContinued?: boolean
  isGrowing?: boolean
}

export const AcpMarkdown = ({ isContinued, ...text }: MarkdownProps) => (
  <div className={cx("markdown", isContinued && "continued")}>
    <MarkdownText {...text} elements={markdownElements} />
  </div>
)
