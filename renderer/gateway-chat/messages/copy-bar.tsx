import { Check, Copy } from "lucide-react"
import { useTranslation } from "react-i18next"
import { copyImageToClipboard } from "../../chat-view/media/copy-image.ts"
import { useCopy } from "../../ui/use-copy.ts"
import { useDone } from "../../ui/use-done.ts"

interface MessageCopyBarProps {
  text: string
  image: Parameters<typeof copyImageToClipboard>[0] | undefined
  time: string
}

/** Shown while the pointer is over the message. By keyboard the button can always be reached. */
export function MessageCopyBar({ text, image, time }: MessageCopyBarProps) {
  const { t } = useTranslation("chat")
  const { copied, copy } = useCopy()
  const [isImageCopied, showImageCopied] = useDone()
  const isDone = copied || isImageCopied
  const Icon = isDone ? Check : Copy
  const copyAny = async () => {
    if (image && (await copyImageToClipboard(image))) showImageCopied()
    else await copy(text)
  }
  return (
    <div className="flex min-h-[20px] items-center justify-between gap-3 text-[12px] text-faint opacity-0 group-focus-within/message:opacity-100 group-hover/message:opacity-100">
      <span>{time}</span>
      <button
        type="button"
        data-testid="chat-message-copy"
        onClick={() => void copyAny()}
        className="flex shrink-0 items-center gap-1.5 rounded-sm hover:text-ink"
      >
        <Icon size={13} aria-hidden />
        {isDone ? t("acp.copied") : t("acp.copy")}
      </button>
    </div>
  )
}
