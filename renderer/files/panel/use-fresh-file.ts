import { useEffect, useRef } from "react"
import { hostApi } from "../../core/host/host-api.ts"
import { type PreviewFile, pathOnDisk } from "../preview-file.ts"
import { useArtifactPanelStore } from "../store.ts"

/**
 * Shows the file in the Preview tab again once an agent's reply has changed it: beside the words about the new one, the
 * old one would pass for it. What is unchanged stays, with the place that the user has scrolled to.
 */
export function useFreshFile(refreshSignal: unknown): void {
  const file = useArtifactPanelStore(panel => panel.focusedFile)
  const known = useRef<{ file: PreviewFile; mtime: number; refreshSignal: unknown }>(undefined)
  useEffect(() => {
    // Once for each reply: a log that a program goes on writing would load without end.
    if (!file || (known.current?.file === file && known.current.refreshSignal === refreshSignal)) return
    let isCurrent = true
    const look = async () => {
      const found = await hostApi.files.stat(pathOnDisk(file) ?? file.attachmentFileRef!.uri)
      if (!found.ok || !isCurrent) return
      const hasChanged = known.current?.file === file && known.current.mtime !== found.mtime
      const record = hasChanged ? { ...file, size: found.size } : file
      known.current = { file: record, mtime: found.mtime, refreshSignal }
      if (hasChanged) useArtifactPanelStore.getState().setFocusedFile(record)
    }
    look().catch(() => {})
    return () => {
      isCurrent = false
    }
  }, [file, refreshSignal])
}
