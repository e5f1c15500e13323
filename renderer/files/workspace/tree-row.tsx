import { ChevronRight } from "lucide-react"
import { escapeHidden } from "../../../common/hidden-characters.ts"
import { cx } from "../../ui/cx.ts"
import { FileTypeIcon } from "../../ui/file-type-icon.tsx"
import { fileTypeFields } from "../file-types.ts"
import type { TreeRow } from "./visible-rows.ts"

interface TreeRowProps extends TreeRow {
  id: string
  isSelected: boolean
  /** Whether this is the keyboard's current row, unless it was chosen by a click. */
  isMarked: boolean
  isFresh: boolean
  onPress: () => void
}

export function TreeRowView({
  node,
  depth,
  isExpanded,
  id,
  isSelected,
  isMarked,
  isFresh,
  onPress,
}: TreeRowProps) {
  const { name, relPath, isDir } = node
  return (
    <button
      type="button"
      id={id}
      role="treeitem"
      tabIndex={-1}
      title={escapeHidden(relPath)}
      aria-level={depth + 1}
      aria-expanded={isDir ? isExpanded : undefined}
      aria-selected={isSelected}
      onClick={onPress}
      style={{ paddingLeft: 12 + depth * 14 + (isDir ? 0 : 16) - 6 }}
      className={cx(
        "flex h-[26px] w-full items-center rounded-md pr-2 text-start text-[13px] outline-offset-[-2px]",
        isSelected ? "bg-accent-soft text-ink" : "text-muted hover:bg-hover hover:text-ink",
        isMarked && "group-focus:outline-2 group-focus:outline-accent",
      )}
    >
      {isDir ? (
        <ChevronRight
          size={12}
          aria-hidden
          className={cx("mr-1 shrink-0 text-faint transition-transform", isExpanded && "rotate-90")}
        />
      ) : (
        <FileTypeIcon
          {...fileTypeFields(name)}
          className={cx("mr-1.5 shrink-0", isSelected ? "text-accent" : "text-faint")}
        />
      )}
      <span className="truncate">{escapeHidden(name)}</span>
      {isFresh && <span className="ml-1.5 size-[6px] shrink-0 rounded-full bg-accent" />}
    </button>
  )
}
