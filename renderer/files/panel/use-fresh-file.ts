import { useEffect, useRef } from "react"
import type { PreviewFile } from "../preview-file.ts"
import { useArtifactPanelStore } from "../store.ts"
import { fileState } from "./file-state.ts"

/**
 * Shows the file in the Preview tab again once an agent's reply has changed it: beside the words about the new one, the
 * old one would pass for it. What is unchanged stays, with the place that the user has scrolled to.
 */
export function useFreshFile(refreshSignal: unknown): void {
  const file = useArtifactPanelStore(panel => panel.focusedFile)
  const known = useRef<{ file: PreviewFile; state: string; refreshSignal: unknown }>(undefined)
  useEffect(() => {
    // Once for each reply: a log that a program goes on writing would load without end.
    if (!file || (known.current?.file === file && known.current.refreshSignal === refreshSignal)) return
    let isCurrent = true
    const look = async () => {
      const state = await fileState(file)
      // The user may just have picked another one.
      if (!isCurrent || useArtifactPanelStore.getState().focusedFile !== file) return
      const hasChanged = known.current?.file === file && known.current.state !== state
      // Another record is read anew. The old one's size may no longer be true.
      const record = hasChanged ? { ...file, size: undefined } : file
      known.current = { file: record, state, refreshSignal }
      if (hasChanged) useArtifactPanelStore.getState().setFocusedFile(record)
    }
    look().catch(() => {})
    return () => {
      isCurrent = false
    }
  }, [file, refreshSignal])
}
