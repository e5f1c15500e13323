import { ChevronRight } from "lucide-react"
import { escapeHidden } from "../../../common/hidden-characters.ts"
import { cx } from "../../ui/cx.ts"
import { FileTypeIcon } from "../../ui/file-type-icon.tsx"
import { PathText } from "../../ui/path-text.tsx"
import { fileTypeFields } from "../file-types.ts"
import { ChangeView } from "./change-view.tsx"
import type { ChangedFile } from "./changed-files.ts"

interface ChangedFileSectionProps {
  file: ChangedFile
  isOpen: boolean
  onToggle: () => void
}

/**
 * Estimates the height of a section, in pixels. The browser skips the content of sections that are out of view, since a
 * long chat changes hundreds of files.
 */
const heightOf = (changes: ChangedFile["changes"]) =>
  changes.reduce((height, { diff }) => height + (diff ? 257 : 40), 34)

export function ChangedFileSection({
  file: { relativePath, changes },
  isOpen,
  onToggle,
}: ChangedFileSectionProps) {
  const path = escapeHidden(relativePath)
  return (
    <section
      id={`acp-change-file-${encodeURIComponent(relativePath)}`}
      style={{ containIntrinsicHeight: `auto ${heightOf(isOpen ? changes : [])}px` }}
      className="shrink-0 overflow-hidden rounded-[10px] border border-line bg-surface [content-visibility:auto]"
    >
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="flex h-[34px] w-full items-center gap-2 px-3 text-start -outline-offset-2 hover:bg-hover"
      >
        <ChevronRight size={13} aria-hidden className={cx("shrink-0 text-faint", isOpen && "rotate-90")} />
        <FileTypeIcon {...fileTypeFields(relativePath)} className="shrink-0 text-muted" />
        <PathText path={path} />
      </button>
      {isOpen &&
        changes.map(change => <ChangeView key={change.turnId} path={relativePath} change={change} />)}
    </section>
  )
}
