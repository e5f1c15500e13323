/*
 * Shows an attachment as a folder card, an image or a file card, and opens it on a click.
 * `reference` says what was attached and `access` whether it can be reached now. From these the
 * component derives the label, the path, the icon and the way to open the file. A file that is
 * pending or unavailable keeps its card, but disabled and with its status in place of path and
 * size.
 */
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { escapeHidden } from "../../../common/hidden-characters.ts"
import { formatAttachmentSize } from "../../chat-view/file-size.ts"
import { shownUrl } from "../../chat-view/markdown/shown-host.ts"
import { fileUriToDisplayPath } from "../../core/file-urls.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { useArtifactPanelStore } from "../../files/artifact-panel-store.ts"
import { fileExtensionOf, fileTypeFields, folderMimeType, isDrawable } from "../../files/file-types.ts"
import { attachmentPreviewTarget, chooseAttachmentOpenMode } from "../../files/open-modes.ts"
import { fileIcon } from "../../ui/file-type-icon.tsx"
import type { AcpAttachmentPart } from "../timeline/types.ts"
import { FileCardFrame } from "./file-card-frame.tsx"
import { FolderCard } from "./folder-card.tsx"
import { AcpUserImageAttachment } from "./user-image.tsx"

interface AttachmentCardProps {
  part: AcpAttachmentPart
  /** Who attached the file. */
  tone?: "assistant" | "user"
}

/** A file of the conversation. A click opens it in the panel beside the chat, or in its program. */
export function AcpAttachmentCard({ part, tone = "assistant" }: AttachmentCardProps) {
  const { t } = useTranslation("chat")
  const { reference, access } = part
  // Splits at both kinds of slash, so "C:\docs\a.txt" gives "a.txt". A name that ends in a slash
  // has an empty last part and is kept whole.
  const name = escapeHidden(reference.name.split(/[\\/]/).at(-1) || reference.name)
  // Folders leave before `access` is looked at, so their card doesn't depend on its status.
  if (reference.mimeType === folderMimeType) return <FolderCard name={name} path={reference.displayPath} />

  // From here on, an undefined `file` means that the attachment can't be opened, whether it is
  // still loading or unavailable.
  const file = access.status === "available" ? access : undefined
  const mode = file && chooseAttachmentOpenMode({ ...file, ext: fileExtensionOf(name) })
  const label = file
    ? t(`acp.attachment.${mode === "preview" ? "preview" : "open"}`, { name })
    : t(`acp.attachment.${access.status === "pending" ? "loading" : "unavailable"}`)
  // The labels for loading and unavailable are translated without the name, so it is added for
  // screen readers.
  const ariaLabel = file ? label : `${label}: ${name}`

  const openFailed = () => void toast.error(t("acp.attachment.openFailed"))
  // Opening outside the panel can fail in two ways, by a result that isn't `ok` or by a rejected
  // promise. Both end in the same message.
  const activate = () => {
    if (mode === "preview") useArtifactPanelStore.getState().openPreview(attachmentPreviewTarget(part))
    else if (file)
      hostApi.files.openAttachment(file.target.ref).then(({ ok }) => ok || openFailed(), openFailed)
  }

  const isUser = tone === "user"
  // Only local images that the user attached are drawn as pictures. A remote one gets the file
  // card with its URL.
  if (isUser && file?.target.kind === "local" && isDrawable(file.mimeType)) {
    return <AcpUserImageAttachment access={file} name={name} ariaLabel={ariaLabel} activate={activate} />
  }

  // Both sources pass through a function that prepares them for display, because the result is
  // shown as text and as a tooltip.
  const path =
    file?.target.kind === "remote"
      ? shownUrl(file.target.url)
      : escapeHidden(reference.displayPath ?? fileUriToDisplayPath(reference.uri))
  // 0 stands for an unknown size, too, and the card then leaves the size out.
  const size = file?.size ?? reference.size ?? 0
  // The type found for the accessible file takes precedence over the one in the reference.
  const Icon = fileIcon({ ...fileTypeFields(name), mimeType: file?.mimeType ?? reference.mimeType ?? "" })
  // The menu is limited to local files from the assistant that the panel can preview. Since the
  // check includes `file`, TypeScript knows below that it is defined.
  const hasMenu = !isUser && mode === "preview" && file?.target.kind === "local"
  return (
    <FileCardFrame
      variant="standalone"
      primaryAriaLabel={ariaLabel}
      primaryTestId="acp-attachment-card"
      primaryDisabled={!file}
      onPrimary={activate}
      openWith={
        hasMenu
          ? {
              target: { kind: "attachment", ref: file.target.ref },
              name,
              previewTarget: attachmentPreviewTarget(part),
            }
          : undefined
      }
    >
      <Icon size={16} aria-hidden data-testid="acp-attachment-icon" className="shrink-0 text-accent" />
      {isUser && file && reference.displayPath ? (
        <span className="flex min-w-0 flex-1 items-baseline gap-2">
          <span className="max-w-1/2 shrink-0 truncate text-[13px] font-medium">{name}</span>
          <span
            data-testid="acp-user-attachment-path"
            title={path}
            className="min-w-0 truncate text-[12px] text-faint"
          >
            {path}
          </span>
        </span>
      ) : (
        <span className="min-w-0 flex-1">
          <span className="block truncate text-[13px] font-medium">{name}</span>
          <span className="flex text-[12px] text-faint">
            {file ? (
              <>
                <span data-testid="acp-attachment-path" title={path} className="truncate">
                  {path}
                </span>
                {size > 0 && <span className="shrink-0 whitespace-pre"> · {formatAttachmentSize(size)}</span>}
              </>
            ) : (
              label
            )}
          </span>
        </span>
      )}
    </FileCardFrame>
  )
}
