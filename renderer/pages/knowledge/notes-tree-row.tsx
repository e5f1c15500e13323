import { Cloud, FileText, Folder } from "lucide-react"
import { escapeHidden } from "../../../common/hidden-characters.ts"
import { cloudRoot } from "../../../common/knowledge-notes.ts"
import { cx } from "../../ui/cx.ts"
import { NoteMeta } from "./note-meta.tsx"
import type { NoteRow } from "./tree-rows.ts"

interface NotesTreeRowProps extends NoteRow {
  id: string
  name: string
  isSelected: boolean
  /** Whether the row is active for the keyboard. The focus itself stays with the tree. */
  isMarked: boolean
  onPress: () => void
}

export function NotesTreeRow({ node, depth, id, name, isSelected, isMarked, onPress }: NotesTreeRowProps) {
  const rowProps = {
    id,
    "aria-level": depth + 1,
    style: { paddingLeft: 8 + 14 * depth },
  }
  const mark = isMarked && "group-focus-visible:outline-2 group-focus-visible:outline-accent"
  if (node.isDir) {
    const Icon = node.relPath === cloudRoot ? Cloud : Folder
    return (
      <div
        {...rowProps}
        role="treeitem"
        tabIndex={-1}
        data-testid="knowledge-dir"
        aria-expanded
        className={cx(
          "flex h-[30px] items-center gap-2 rounded-lg pr-2 text-[13px] text-muted -outline-offset-2",
          mark,
        )}
      >
        <Icon size={14} aria-hidden className="shrink-0" />
        <span className="truncate">{escapeHidden(name)}</span>
      </div>
    )
  }
  return (
    <button
      {...rowProps}
      role="treeitem"
      type="button"
      data-testid="knowledge-file"
      tabIndex={-1}
      aria-selected={isSelected}
      onClick={onPress}
      className={cx(
        "flex h-[44px] w-full gap-2 rounded-lg pt-[5px] pr-2 text-left -outline-offset-2",
        isSelected ? "bg-accent-soft" : "hover:bg-hover",
        mark,
      )}
    >
      <FileText
        size={14}
        aria-hidden
        className={cx("mt-[3px] shrink-0", isSelected ? "text-accent" : "text-muted")}
      />
      <span className="min-w-0">
        <span className="block truncate text-[13px] leading-5">
          {escapeHidden(name.replace(/\.md$/i, ""))}
        </span>
        <span className={cx("block text-[11px] leading-[14px]", isSelected ? "text-muted" : "text-faint")}>
          <NoteMeta ctime={node.ctime} />
        </span>
      </span>
    </button>
  )
}
