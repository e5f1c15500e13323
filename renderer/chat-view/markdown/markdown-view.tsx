import { cx } from "../../ui/cx.ts"
import { MarkdownText, type MarkdownTextProps } from "./markdown-text.tsx"

export interface MarkdownViewProps extends MarkdownTextProps {
  /** Whether the text continues the one above it. Its first block then keeps its margin. */
  isContinued?: boolean
}

/** Markdown in the style of all chats. */
export const MarkdownView = ({ isContinued, ...text }: MarkdownViewProps) => (
  <div className={cx("markdown", isContinued && "continued")}>
    <MarkdownText keepsLines {...text} />
  </div>
)
