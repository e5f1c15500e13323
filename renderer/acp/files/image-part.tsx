import { Check, Copy, Download, ZoomIn } from "lucide-react"
import type { MouseEvent } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { imageSource } from "../../chat-view/markdown/image-source.ts"
import { ImageView } from "../../chat-view/markdown/image-view.tsx"
import { reservedSpace } from "../../chat-view/media/image-size.ts"
import { errorMessage } from "../../core/errors.ts"
import { fileUrlToPath } from "../../core/file-urls.ts"
import { fileBaseName } from "../../files/file-types.ts"
import { showFile } from "../../files/show-file.ts"
import { cx } from "../../ui/cx.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { useDone } from "../../ui/use-done.ts"
import type { AcpImagePart } from "../timeline/types.ts"
import { copyImage, saveImage } from "./image-actions.ts"
import { UnsupportedContent } from "./unsupported-content.tsx"

/**
 * An image in a message, generated or not, with buttons to copy and save it, and to preview a file. They appear on
 * hover or focus, unless the file is missing. Uses inline elements only, since the image can be in a paragraph.
 */
export function AcpGeneratedImagePart({ part }: { part: AcpImagePart }) {
  const { t } = useTranslation("chat")
  const [isCopied, showCopied] = useDone()
  const [isSaved, showSaved] = useDone()
  if (!imageSource(part.source)) return <UnsupportedContent />

  const copy = () => copyImage(part).then(copied => copied && showCopied(), warn)
  const save = () =>
    saveImage(part).then(
      saved => saved && showSaved(),
      error => toast.error(t("acp.saveImageFailed", { error: errorMessage(error) })),
    )
  // A generated image is stored with the chat, and can only be accessed through it.
  const path = part.fileRef ? undefined : fileUrlToPath(part.source.trim())
  // The element around the image may handle clicks, too.
  const withoutPropagation = (action: () => void) => (event: MouseEvent) => {
    event.stopPropagation()
    action()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the first button does the same.
    <span
      data-testid="acp-image-part"
      onClick={path ? () => showFile(path) : undefined}
      className={cx(
        "group relative block w-fit max-w-full [&_img]:max-h-[420px] [&_img]:max-w-full [&_img]:rounded-[10px]",
        path && "[&_img]:cursor-zoom-in",
      )}
      style={part.size && reservedSpace(part.size)}
    >
      <ImageView source={part.source} alt={part.alt} needsConsent={false} />
      {/* Hidden if the file is missing: `ImageView` then has the URL `data:,` (`missingImage`). */}
      <span className="pointer-events-none absolute inset-0 [container-type:size] group-has-[[src='data:,']]:hidden">
        {/* On a low or narrow image, the buttons stick out, and cover only its edge. An icon has none. */}
        <span className="pointer-events-auto absolute right-[min(8px,100cqw-102px)] bottom-[min(8px,100cqh-42px)] flex gap-0.5 rounded-lg border border-line bg-surface p-0.5 opacity-0 transition-opacity group-focus-within:opacity-100 group-hover:opacity-100 [@container(width<100px)_and_(height<50px)]:hidden">
          {path && (
            <IconButton
              icon={ZoomIn}
              label={t("acp.attachment.preview", { name: fileBaseName(path) })}
              onClick={withoutPropagation(() => showFile(path))}
            />
          )}
          <IconButton
            icon={isCopied ? Check : Copy}
            label={t(isCopied ? "acp.imageCopied" : "acp.copyImage")}
            data-testid="acp-image-copy"
            onClick={withoutPropagation(copy)}
          />
          <IconButton
            icon={isSaved ? Check : Download}
            label={t(isSaved ? "acp.imageSaved" : "acp.saveImage")}
            data-testid="acp-image-save"
            onClick={withoutPropagation(save)}
          />
        </span>
      </span>
    </span>
  )
}

const warn = (error: unknown) => console.warn("An image could not be copied:", error)
