import { type ReactNode, useEffect, useRef } from "react"
import type { FileActivityGroup } from "../../acp/timeline/file-activity/types.ts"
import { isBinaryDocumentExtension } from "../file-types.ts"
import { isNamedByPath, type PreviewFile } from "../preview-file.ts"
import { type PanelTab, useArtifactPanelStore } from "../store.ts"
import { WorkspaceBrowser } from "../workspace/workspace-browser.tsx"
import { CoveredQuestion } from "./covered-question.tsx"
import { MessageChanges } from "./message-changes.tsx"
import { PanelHeader } from "./panel-header.tsx"
import { PreviewView } from "./preview-view.tsx"
import { TimelineChanges } from "./timeline-changes.tsx"
import { useFreshFile } from "./use-fresh-file.ts"

export interface ArtifactPanelProps {
  /** The changed files of a chat that keeps messages instead of a timeline. */
  files?: readonly PreviewFile[]
  acpFileGroups?: readonly FileActivityGroup[]
  acpUniqueFileCount?: number
  agent?: { name: string; workspace?: string } | null
  workspacePath?: string
  workspaceLabel?: string
  /** Files that changed since then are marked in the workspace. */
  runStartedAt?: number | null
  /** Another value reads the workspace's folders again, and the shown file if it has changed. */
  refreshSignal?: unknown
}

const noFiles: readonly PreviewFile[] = []

/** What the agent changed, one file, and the folder that it works in. */
export function ArtifactPanel({
  files = noFiles,
  acpFileGroups,
  acpUniqueFileCount = 0,
  ...workspace
}: ArtifactPanelProps) {
  const tab = useArtifactPanelStore(panel => panel.tab)
  const focusedFile = useArtifactPanelStore(panel => panel.focusedFile)
  useEffect(loadEditorAhead, [])
  useFreshFile(workspace.refreshSignal)
  const folderFile = focusedFile && isDocumentOnDisk(focusedFile) ? focusedFile : undefined
  const shown = folderFile && tab === "changes" ? "preview" : tab
  return (
    <div data-keeps-focus className="flex h-full flex-col">
      <PanelHeader shown={shown} folderFile={folderFile} />
      <CoveredQuestion />
      <TabBody tab="changes" shown={shown}>
        {acpFileGroups ? (
          <TimelineChanges groups={acpFileGroups} count={acpUniqueFileCount} />
        ) : (
          <MessageChanges files={files} isShown={shown === "changes"} />
        )}
      </TabBody>
      <TabBody tab="preview" shown={shown}>
        <PreviewView file={focusedFile} />
      </TabBody>
      <TabBody tab="browser" shown={shown}>
        <WorkspaceBrowser {...workspace} compact />
      </TabBody>
    </div>
  )
}

/** A PDF or spreadsheet on disk has no changes to show. In their place the panel offers its folder. */
const isDocumentOnDisk = (file: PreviewFile) => isNamedByPath(file) && isBinaryDocumentExtension(file.ext)

/** Most of what is opened here is a text, and the first one shall not wait for the editor's code. */
function loadEditorAhead() {
  const idle = requestIdleCallback(() => {
    import("../editor/text-editor.tsx").catch(error => console.warn("The editor could not be loaded:", error))
  })
  return () => cancelIdleCallback(idle)
}

/** From its first showing on, a tab stays as it was left. */
function TabBody({ tab, shown, children }: { tab: PanelTab; shown: PanelTab; children: ReactNode }) {
  const wasShown = useRef(false)
  wasShown.current ||= tab === shown
  return (
    <div role="tabpanel" hidden={tab !== shown} className="min-h-0 flex-1 [app-region:no-drag]">
      {wasShown.current && children}
    </div>
  )
}

export default ArtifactPanel
