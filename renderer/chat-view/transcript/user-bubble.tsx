import type { ReactNode } from "react"

interface UserBubbleProps {
  text: string
  /** Stands above the text. */
  children?: ReactNode
}

/** As it was typed: what the user writes is no Markdown. A log that was pasted scrolls in its own place. */
export const UserBubble = ({ text, children }: UserBubbleProps) => (
  <div className="max-h-[480px] overflow-y-auto rounded-xl rounded-br-[4px] bg-accent-soft px-[12px] py-[8px] leading-[1.65] whitespace-pre-wrap wrap-anywhere [unicode-bidi:plaintext]">
    {children}
    {text}
  </div>
)
