import { useTranslation } from "react-i18next"
import { AttachmentCard } from "../../chat-view/attachment-card.tsx"
import { Picture } from "../../chat-view/markdown/picture.tsx"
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
  if (part.kind === "image") {
    return (
      <div
        data-testid="acp-image-part"
        className="[&_img]:max-h-[420px] [&_img]:max-w-full [&_img]:rounded-[10px]"
      >
        <Picture source={part.source} alt={part.alt} />
      </div>
    )
  }
  return part.kind === "attachment" ? (
    <AttachmentCard part={part} />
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

function UnsupportedContent({ message }: { message: string }) {
  const { t } = useTranslation("chat")
  return (
    <div className="rounded-[10px] border border-line px-3 py-2 text-[13px]">
      <p className="font-medium text-muted">{t("acp.unsupportedContent")}</p>
      <p className="mt-0.5 text-faint wrap-anywhere">{message}</p>
    </div>
  )
}
