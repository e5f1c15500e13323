import { useTranslation } from "react-i18next"
import type { AcpAttachmentPart } from "../acp/timeline/types.ts"
import { cx } from "../ui/cx.ts"
import { fileIcon, folderMimeType } from "./file-icon.ts"
import { formatAttachmentSize } from "./file-size.ts"

/** A file of the conversation. */
export function AttachmentCard({ part }: { part: AcpAttachmentPart }) {
  const { t } = useTranslation("chat")
  const { reference, access } = part
  const name = reference.name.split(/[\\/]/).at(-1) || reference.name
  const mimeType = (access.status === "available" && access.mimeType) || reference.mimeType || ""
  const size = (access.status === "available" && access.size) || reference.size
  const isFolder = mimeType === folderMimeType
  // A folder has no content of its own that could be missing.
  const state =
    isFolder || access.status === "available" ? undefined : t(`acp.attachment.${stateTexts[access.status]}`)
  const Icon = fileIcon(mimeType)
  return (
    <div
      className={cx(
        "flex w-full min-w-0 items-center gap-2.5 rounded-[10px] border border-line bg-surface px-3 py-1.5",
        state && "opacity-60",
      )}
    >
      <Icon size={16} aria-hidden data-testid="acp-attachment-icon" className="shrink-0 text-accent" />
      <div className="min-w-0 flex-1">
        <p className="truncate text-[13px] font-medium" title={reference.displayPath ?? name}>
          {name}
        </p>
        <p className="truncate text-[12px] text-faint">
          {state ?? (isFolder ? t("composer.folderAttachment") : fileDetails(name, mimeType, size))}
        </p>
      </div>
    </div>
  )
}

const stateTexts = { pending: "loading", unavailable: "unavailable" } as const

function fileDetails(name: string, mimeType: string, size: number | undefined): string {
  const type = /\.([\da-z]{1,8})$/i.exec(name)?.[1]?.toUpperCase() ?? mimeType
  return [type, size ? formatAttachmentSize(size) : ""].filter(Boolean).join(" · ")
}
