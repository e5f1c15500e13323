import { typedPrompt } from "../../chat-state/message-text/typed-prompt.ts"
import { UserBubble } from "../../chat-view/transcript/user-bubble.tsx"
import { AcpAttachmentCard } from "../files/attachment-card.tsx"
import { AcpGeneratedImagePart } from "../files/image-part.tsx"
import { UnsupportedContent } from "../files/unsupported-content.tsx"
import type { AcpMessagePart } from "../timeline/types.ts"
import { AcpMarkdown, type MarkdownProps } from "./markdown.tsx"

interface MessagePartProps extends Omit<MarkdownProps, "text"> {
  part: AcpMessagePart
  tone: "user" | "assistant" | "process"
}

export function AcpMessagePartView({ part, tone, ...markdown }: MessagePartProps) {
  if (part.kind === "markdown") {
    return tone === "user" ? (
      <UserBubble text={typedPrompt(part.text)} />
    ) : (
      <AcpMarkdown text={part.text} {...markdown} />
    )
  }
  if (part.kind === "image") return <AcpGeneratedImagePart part={part} />
  return part.kind === "attachment" ? (
    <AcpAttachmentCard part={part} />
  ) : (
    <UnsupportedContent message={part.message} />
  )
}
