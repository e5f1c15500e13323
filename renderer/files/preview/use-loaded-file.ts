import { useCallback, useEffect, useState } from "react"
import { errorMessage } from "../../core/errors.ts"
import type { PreviewFile } from "../preview-file.ts"
import type { PreviewKind } from "./kinds/kind.ts"
import type { Loaded } from "./read-file.ts"

export interface LoadedFile {
  /** Undefined during the first load. */
  loaded: Loaded<unknown> | undefined
  /** A new number for each load. */
  version: number
  /** Replaces what was loaded. */
  show: (loaded: Loaded<unknown>) => void
}

/** Loads a file. A new object for the same file reloads it, and the old content stays until then. */
export function useLoadedFile(kind: PreviewKind, file: PreviewFile): LoadedFile {
  const [last, setLast] = useState<Omit<LoadedFile, "show">>({ loaded: undefined, version: 0 })
  const show = useCallback(
    (loaded: Loaded<unknown>) => setLast(({ version }) => ({ loaded, version: version + 1 })),
    [],
  )
  useEffect(() => {
    let isCurrent = true
    kind.load(file).then(
      loaded => isCurrent && show(loaded),
      error => isCurrent && show({ ok: false, error: errorMessage(error) }),
    )
    return () => {
      isCurrent = false
    }
  }, [kind, file, show])
  return { ...last, show }
}
