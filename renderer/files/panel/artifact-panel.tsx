import { type ReactNode, useEffect, useRef } from "react"
import type { FileActivityGroup } from "../../acp/timeline/file-activity/types.ts"
import { type PanelTab, useArtifactPanelStore } from "../artifact-panel-store.ts"
import { isBinaryDocumentExtension } from "../file-types.ts"
import { isNamedByPath, type PreviewFile } from "../preview-file.ts"
import { WorkspaceBrowser } from "../workspace/workspace-browser.tsx"
import { CoveredQuestion } from "./covered-question.tsx"
import { MessageChanges } from "./message-changes.tsx"
import { PanelHeader } from "./panel-header.tsx"
import { PreviewView } from "./preview-view.tsx"
import { TimelineChanges } from "./timeline-changes.tsx"
import { useFileReload } from "./use-file-reload.ts"

export interface ArtifactPanelProps {
  /** The changed files of the legacy chat. The other chat has `acpFileGroups`. */
  files?: readonly PreviewFile[]
  acpFileGroups?: readonly FileActivityGroup[]
  acpUniqueFileCount?: number
  agent?: { name: string; workspace?: string } | null
  workspacePath?: string
  workspaceLabel?: string
  /** Epoch milliseconds. Files that were written since then are marked in the workspace. */
  runStartedAt?: number | null
  /** A new value reloads the workspace's files, and the shown file if it has changed. */
  refreshSignal?: unknown
}

const noFiles: readonly PreviewFile[] = []

/** The panel beside a chat. It shows the agent's changes, one file, and the workspace. */
export function ArtifactPanel({
  files = noFiles,
  acpFileGroups,
  acpUniqueFileCount = 0,
  ...workspace
}: ArtifactPanelProps) {
  const tab = useArtifactPanelStore(panel => panel.tab)
  const focusedFile = useArtifactPanelStore(panel => panel.focusedFile)
  useEffect(loadEditorAhead, [])
  const { setFocusedFile } = useArtifactPanelStore.getState()
  useFileReload(focusedFile, workspace.refreshSignal, setFocusedFile)
  const documentOnDisk = focusedFile && isDocumentOnDisk(focusedFile) ? focusedFile : undefined
  const shown = documentOnDisk && tab === "changes" ? "preview" : tab
  return (
    <div data-keeps-focus className="flex h-full flex-col">
      <PanelHeader shown={shown} documentOnDisk={documentOnDisk} />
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

/**
 * Whether a file is a PDF or spreadsheet on the disk. These have no changes to show, so the panel offers their folder
 * instead.
 */
const isDocumentOnDisk = (file: PreviewFile) => isNamedByPath(file) && isBinaryDocumentExtension(file.ext)

/** Loads the editor's code in advance. Most files are texts, and the first one shouldn't have to wait for it. */
function loadEditorAhead() {
  const idle = requestIdleCallback(() => {
    import("../editor/text-editor.tsx").catch(error => console.warn("The editor could not be loaded:", error))
  })
  return () => cancelIdleCallback(idle)
}

/** Renders a tab from its first use on. Later it is only hidden, and keeps its state. */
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
