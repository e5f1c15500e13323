import { type RefObject, useDeferredValue, useEffect, useEffectEvent, useMemo, useState } from "react"
import { useTranslation } from "react-i18next"
import { Virtualizer } from "virtua"
import { useTreeKeys } from "../../files/workspace/use-tree-keys.ts"
import { SearchInput } from "../../ui/search-input.tsx"
import { useNotesStore } from "./notes-store.ts"
import { NotesTreeRow } from "./notes-tree-row.tsx"
import { openNote } from "./open-notes.ts"
import { useShownNames } from "./shown-names.ts"
import { findRows, treeRows } from "./tree-rows.ts"
import { useRunAction } from "./use-run-action.ts"

/** Lists all folders and notes. There can be thousands, so only the rows in view are rendered (virtualisation). */
export function NotesTree({ treeRef }: { treeRef: RefObject<HTMLDivElement | null> }) {
  const { t } = useTranslation("knowledge")
  const entries = useNotesStore(notes => notes.entries)
  const isLoading = useNotesStore(notes => notes.isLoading)
  const selected = useNotesStore(notes => notes.selected)
  const names = useShownNames()
  const runAction = useRunAction()
  const [typed, setTyped] = useState("")
  const query = useDeferredValue(typed)
  const all = useMemo(() => treeRows(entries ?? []), [entries])
  const rows = useMemo(() => findRows(all, query, names.pathOf), [all, query, names])
  const { list, treeProps, rowProps } = useTreeKeys(
    rows,
    note => note.isDir || runAction("openFailed", () => openNote(note)),
    selected,
  )

  const selectedIndex = rows.findIndex(({ node }) => node.relPath === selected)
  const isListed = selectedIndex >= 0
  const showSelected = useEffectEvent(() => list.current?.scrollToIndex(selectedIndex, { align: "nearest" }))
  // A new note appears in the list a moment after it was selected.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `selected` scrolls to each newly selected note.
  useEffect(() => void (isListed && showSelected()), [selected, isListed])

  return (
    <div className="flex min-h-0 flex-col border-line border-r">
      <div className="pt-[14px] pr-[16px] pb-[6px] pl-[24px]">
        <SearchInput value={typed} onChange={setTyped} placeholder={t("searchPlaceholder")} />
      </div>
      {!entries && isLoading && <p className="px-[24px] py-2 text-[13px] text-muted">{t("loading")}</p>}
      {entries && rows.length === 0 && (
        <p className="px-[24px] py-2 text-[13px] text-muted">{t("noMatches")}</p>
      )}
      <div
        ref={treeRef}
        {...treeProps}
        role="tree"
        aria-label={t("title")}
        className="group min-h-0 flex-1 overflow-y-auto px-[16px] pb-4 outline-none"
      >
        <Virtualizer ref={list} data={rows} itemSize={44}>
          {(row, index) => (
            <NotesTreeRow
              key={row.node.relPath}
              {...row}
              {...rowProps(row, index)}
              name={names.nameOf(row.node.relPath)}
              isSelected={row.node.relPath === selected}
            />
          )}
        </Virtualizer>
      </div>
    </div>
  )
}
