/*
 * Draws an attached file as a single button with an icon, the name and a second line for its kind
 * or size. Without a path or URL, the button is disabled.
 */
import { escapeHidden } from "../../../common/hidden-characters.ts"
import type { AttachedFile } from "../../chat-state/types.ts"
import { formatAttachmentSize } from "../../chat-view/file-size.ts"
import { folderMimeType } from "../../files/file-types.ts"
import { fileIcon } from "../../ui/file-type-icon.tsx"
import { openFile } from "./open-file.ts"

interface MessageFileCardProps {
  file: AttachedFile
  onOpen?: (file: AttachedFile) => void
}

/** The card of a file that needs no special one. */
export function MessageFileCard({ file, onOpen = openFile }: MessageFileCardProps) {
  // A click reaches `onOpen` only if the file has a path. A file with just an external URL goes
  // straight to `openFile`, so a caller's `onOpen` needn't handle one.
  const { fileName, fileSize, mimeType, filePath, externalUrl } = file
  const canOpen = Boolean(filePath || externalUrl)
  const Icon = fileIcon({ mimeType })
  // The second line tests for a folder first, so a folder's size never appears. A size of 0 isn't
  // formatted but replaced by "File".
  return (
    <button
      type="button"
      disabled={!canOpen}
      title={canOpen ? "Open file" : undefined}
      onClick={() => (filePath ? onOpen(file) : openFile(file))}
      className="flex max-w-[220px] items-center gap-2.5 rounded-[10px] border border-line bg-surface px-3 py-1.5 text-start enabled:cursor-pointer enabled:hover:border-line-strong enabled:hover:bg-hover"
    >
      <Icon size={16} aria-hidden className="shrink-0 text-accent" />
      <span className="min-w-0">
        <span className="block truncate text-[13px] font-medium">{escapeHidden(fileName)}</span>
        <span className="block truncate text-[12px] text-faint">
          {mimeType === folderMimeType ? "文件夹" : fileSize > 0 ? formatAttachmentSize(fileSize) : "File"}
        </span>
      </span>
    </button>
  )
}
