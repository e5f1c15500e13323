import { useEffect, useMemo, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import type { FileActivityGroup } from "../../acp/timeline/file-activity/types.ts"
import { useArtifactPanelStore } from "../artifact-panel-store.ts"
import { EmptyMessage } from "../empty-message.tsx"
import { changeElementId } from "./change-view.tsx"
import { ChangedFileSection } from "./changed-file-section.tsx"
import { changedFilesOf, findFocusedChange } from "./changed-files.ts"

interface TimelineChangesProps {
  groups: readonly FileActivityGroup[]
  count: number
}

/** Lists all files that the agent has changed in this chat, with the changes of each turn. */
export function TimelineChanges({ groups, count }: TimelineChangesProps) {
  const { t } = useTranslation("chat")
  const files = useMemo(() => changedFilesOf(groups), [groups])
  const focus = useArtifactPanelStore(panel => panel.focusedChange)
  const target = findFocusedChange(files, focus)
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set())
  const [dismissedId, setDismissedId] = useState<number>()
  const arrivedId = useRef<number>(undefined)

  // Runs after each render: the change may be requested before it is rendered.
  useEffect(() => {
    if (!focus || !target || arrivedId.current === focus.navigationId) return
    const element = document.getElementById(changeElementId(target))
    if (!element) return
    element.scrollIntoView({ block: "nearest" })
    arrivedId.current = focus.navigationId
  })

  if (files.length === 0) return <EmptyMessage text={t("artifactPanel.changes.empty")} />
  const isForcedOpen = (path: string) =>
    focus !== null && focus.relativePath === path && focus.navigationId !== dismissedId
  const isOpen = (path: string) => isForcedOpen(path) || !folded.has(path)
  const toggle = (path: string) => {
    if (isForcedOpen(path)) setDismissedId(focus?.navigationId)
    const next = new Set(folded)
    if (isOpen(path)) next.add(path)
    else next.delete(path)
    setFolded(next)
  }
  return (
    <div className="flex h-full flex-col gap-[8px] overflow-y-auto px-[12px] pt-[12px] pb-6">
      <h2 className="pb-[2px] font-medium text-[13px]">{t("artifactPanel.changes.heading", { count })}</h2>
      {files.map(file => (
        <ChangedFileSection
          key={file.relativePath}
          file={file}
          isOpen={isOpen(file.relativePath)}
          onToggle={() => toggle(file.relativePath)}
        />
      ))}
    </div>
  )
}
