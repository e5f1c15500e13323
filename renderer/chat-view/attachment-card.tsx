import { useTranslation } from "react-i18next"
import type { AcpAttachmentPart } from "../acp/timeline/types.ts"
import { cx } from "../ui/cx.ts"
import { fileIcon } from "./file-icon.ts"
import { formatAttachmentSize } from "./file-size.ts"

/** A file of the conversation. */
export function AttachmentCard({ part }: { part: AcpAttachmentPart }) {
  const { t } = useTranslation("chat")
  const { reference, access } = part
  const name = reference.name.split(/[\\/]/).at(-1) || reference.name
  const mimeType = (access.status === "available" && access.mimeType) || reference.mimeType || ""
  const size = (access.status === "available" && access.size) || reference.size
  const state =
    access.status === "pending"
      ? t("acp.attachment.loading")
      : access.status === "unavailable"
        ? t("acp.attachment.unavailable")
        : undefined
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
          {state ??
            [fileType(name, mimeType), size ? formatAttachmentSize(size) : ""].filter(Boolean).join(" · ")}
        </p>
      </div>
    </div>
  )
}

const fileType = (name: string, mimeType: string) =>
  /\.([\da-z]{1,8})$/i.exec(name)?.[1]?.toUpperCase() ?? mimeType
