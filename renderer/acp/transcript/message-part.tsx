import { AcpAttachmentCard } from "../files/attachment-card.tsx"
import { AcpGeneratedImagePart } from "../files/generated-image.tsx"
import { UnsupportedContent } from "../files/unsupported-content.tsx"
import type { AcpMessagePart } from "../timeline/types.ts"
import { AcpMarkdown, type MarkdownProps } from "./markdown.tsx"

interface MessagePartProps extends Omit<MarkdownProps, "text"> {
  part: AcpMessagePart
  tone: "user" | "assistant" | "process"
}

export function AcpMessagePartView({ part, tone, ...markdown }: MessagePartProps) {
  if (part.kind === "markdown") {
    return tone === "user" ? <TypedText text={part.text} /> : <AcpMarkdown text={part.text} {...markdown} />
  }
  if (part.kind === "image") return <AcpGeneratedImagePart part={part} />
  return part.kind === "attachment" ? (
    <AcpAttachmentCard part={part} />
  ) : (
    <UnsupportedContent message={part.message} />
  )
}

/** As it was typed: what the user writes is no Markdown. A log that was pasted scrolls in its own place. */
const TypedText = ({ text }: { text: string }) => (
  <div className="max-h-[480px] overflow-y-auto rounded-xl rounded-br-[4px] bg-accent-soft px-[12px] py-[8px] leading-[1.65] whitespace-pre-wrap wrap-anywhere">
    {text}
  </div>
)
