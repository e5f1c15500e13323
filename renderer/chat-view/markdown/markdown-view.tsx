import { cx } from "../../ui/cx.ts"
import { MarkdownText, type MarkdownTextProps } from "./markdown-text.tsx"

export interface MarkdownViewProps extends MarkdownTextProps {
  /** The text above it belongs to it: its first block keeps its distance. */
  isContinued?: boolean
}

/** Markdown with the look that it has in every chat. */
export const MarkdownView = ({ isContinued, ...text }: MarkdownViewProps) => (
  <div className={cx("markdown", isContinued && "continued")}>
    <MarkdownText keepsLines {...text} />
  </div>
)
