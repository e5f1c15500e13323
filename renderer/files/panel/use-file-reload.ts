import { useEffect, useRef } from "react"
import { useArtifactPanelStore } from "../artifact-panel-store.ts"
import type { PreviewFile } from "../preview-file.ts"
import { fileVersion } from "./file-version.ts"

/**
 * Reloads the file in the Preview tab if an agent's reply has changed it: beside that reply, the old version would pass
 * for the new one. An unchanged file isn't reloaded, and keeps its scroll position. A new `refreshSignal` means that a
 * reply may have written files.
 */
export function useFileReload(refreshSignal: unknown): void {
  const file = useArtifactPanelStore(panel => panel.focusedFile)
  const known = useRef<{ file: PreviewFile; version: string; refreshSignal: unknown }>(undefined)
  useEffect(() => {
    // Checks only once for each reply: a log that a program is still writing would be reloaded again and again.
    if (!file || (known.current?.file === file && known.current.refreshSignal === refreshSignal)) return
    let isCurrent = true
    const checkVersion = async () => {
      const version = await fileVersion(file)
      // The user may have selected another file meanwhile.
      if (!isCurrent || useArtifactPanelStore.getState().focusedFile !== file) return
      const hasChanged = known.current?.file === file && known.current.version !== version
      // A new object makes the preview reload the file. The old size may be wrong.
      const record = hasChanged ? { ...file, size: undefined } : file
      known.current = { file: record, version, refreshSignal }
      if (hasChanged) useArtifactPanelStore.getState().setFocusedFile(record)
    }
    checkVersion().catch(() => {})
    return () => {
      isCurrent = false
    }
  }, [file, refreshSignal])
}
