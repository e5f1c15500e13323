import type { ReactNode } from "react"

interface UserBubbleProps {
  text: string
  /** Stands above the text. */
  children?: ReactNode
}

/** The user's text as it was typed, not as Markdown. A long text, such as a pasted log, scrolls within the bubble. */
export const UserBubble = ({ text, children }: UserBubbleProps) => (
  <div className="max-h-[480px] overflow-y-auto rounded-xl rounded-br-[4px] bg-accent-soft px-[12px] py-[8px] leading-[1.65] whitespace-pre-wrap wrap-anywhere [unicode-bidi:plaintext]">
    {children}
    {text}
  </div>
)
