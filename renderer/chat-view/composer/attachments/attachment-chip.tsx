import { X } from "lucide-react"
import { memo } from "react"
import { useTranslation } from "react-i18next"
import { folderMimeType } from "../../../files/file-types.ts"
import { cx } from "../../../ui/cx.ts"
import { fileIcon } from "../../../ui/file-type-icon.tsx"
import { Spinner } from "../../../ui/spinner.tsx"
import { formatAttachmentSize } from "../../file-size.ts"
import { focusComposer } from "../composer-focus.ts"
import type { ComposerAttachment } from "../draft-types.ts"
import { removeAttachment } from "./stage.ts"

export const AttachmentChip = memo(({ attachment }: { attachment: ComposerAttachment }) => {
  const { t } = useTranslation("common")
  const { id, fileName, mimeType, preview, status, error } = attachment
  const isImage = preview !== null && mimeType.startsWith("image/")
  const hasFailed = status === "error"
  const name = `${t("actions.dismiss")}: ${fileName}`
  return (
    <li
      title={error ?? fileName}
      aria-busy={status === "staging" || undefined}
      className={cx(
        "group relative rounded-lg border",
        hasFailed ? "border-danger/35 bg-danger-soft text-danger" : "border-line bg-surface text-muted",
      )}
    >
      {isImage && !hasFailed ? (
        <img
          src={preview}
          alt={fileName}
          className="size-[64px] rounded-[7px] object-cover dark:image-background"
        />
      ) : (
        <FileDetails attachment={attachment} />
      )}
      <button
        type="button"
        aria-label={name}
        onClick={() => {
          removeAttachment(id)
          focusComposer()
        }}
        className="absolute -top-1.5 -right-1.5 grid size-[18px] place-items-center rounded-full border border-line bg-surface text-muted opacity-0 shadow-card transition-opacity hover:text-ink focus-visible:opacity-100 active:bg-press group-hover:opacity-100"
      >
        <X size={11} aria-hidden />
      </button>
    </li>
  )
})

function FileDetails({ attachment }: { attachment: ComposerAttachment }) {
  const { t } = useTranslation(["chat", "common"])
  const { fileName, mimeType, fileSize, status } = attachment
  const Icon = fileIcon({ mimeType })
  const size = fileSize > 0 ? formatAttachmentSize(fileSize) : "..."
  const details = mimeType === folderMimeType ? t("composer.folderAttachment") : size
  return (
    <div className="flex h-[40px] items-center gap-2 pr-3 pl-2.5">
      {status === "staging" ? <Spinner /> : <Icon size={15} aria-hidden className="shrink-0" />}
      <span className="min-w-0 text-[11px] leading-[14px]">
        <span className={cx("block max-w-44 truncate text-[12px]", status !== "error" && "text-ink")}>
          {fileName}
        </span>
        {status === "error" ? t("common:status.error") : details}
      </span>
    </div>
  )
}
