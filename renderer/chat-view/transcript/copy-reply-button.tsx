import { Check, Copy } from "lucide-react"
import { useTranslation } from "react-i18next"
import { cx } from "../../ui/cx.ts"
import { useCopy } from "../../ui/use-copy.ts"
import { useDone } from "../../ui/use-done.ts"
import { markdownAsHtml } from "../markdown/markdown-as-html.tsx"
import { copyImageToClipboard, type ImageToCopy } from "../media/copy-image.ts"

interface CopyReplyButtonProps {
  text: () => string
  /** Copied instead of the text, if that is possible. */
  image?: ImageToCopy
  /** Whether the pointer is over the text. By keyboard, the button can always be reached. */
  isShown: boolean
  "data-testid"?: string
}

/** Copies what the agent wrote. */
export function CopyReplyButton({ text, image, isShown, ...rest }: CopyReplyButtonProps) {
  const { t } = useTranslation("chat")
  const { copied, copy } = useCopy()
  const [isImageCopied, showImageCopied] = useDone()
  const isDone = copied || isImageCopied
  const Icon = isDone ? Check : Copy
  const copyAny = async () => {
    if (image && (await copyImageToClipboard(image))) showImageCopied()
    else await copy(text(), markdownAsHtml(text()))
  }
  return (
    <button
      {...rest}
      type="button"
      onClick={() => void copyAny()}
      className={cx(
        "flex shrink-0 select-none items-center gap-1.5 rounded-sm hover:text-ink focus-visible:opacity-100",
        !isShown && "opacity-0",
      )}
    >
      <Icon size={13} aria-hidden />
      {isDone ? t("acp.copied") : t("acp.copy")}
    </button>
  )
}
