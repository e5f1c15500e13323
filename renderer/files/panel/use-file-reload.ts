import { useEffect, useRef } from "react"
import type { PreviewFile } from "../preview-file.ts"
import { fileVersion } from "./file-version.ts"

/**
 * Calls `reload` with a new object for the file if an agent's reply has changed it, or an image in it: beside that
 * reply, the old version would pass for the new one. An unchanged file isn't reloaded, and keeps its scroll position. A
 * new `refreshSignal` means that a reply may have written files.
 */
export function useFileReload(
  file: PreviewFile | null,
  refreshSignal: unknown,
  reload: (file: PreviewFile) => void,
): void {
  const known = useRef<{ file: PreviewFile; version: string; refreshSignal: unknown }>(undefined)
  useEffect(() => {
    // Checks only once for each reply: a log that a program is still writing would be reloaded again and again.
    if (!file || (known.current?.file === file && known.current.refreshSignal === refreshSignal)) return
    let isCurrent = true
    const checkVersion = async () => {
      const version = await fileVersion(file)
      // The user may have selected another file meanwhile.
      if (!isCurrent) return
      const hasChanged = known.current?.file === file && known.current.version !== version
      // A new object makes the preview reload the file. The old size may be wrong.
      const record = hasChanged ? { ...file, size: undefined } : file
      known.current = { file: record, version, refreshSignal }
      if (hasChanged) reload(record)
    }
    checkVersion().catch(() => {})
    return () => {
      isCurrent = false
    }
  }, [file, refreshSignal, reload])
}
