import { useCallback, useEffect, useState } from "react"
import { errorMessage } from "../../core/errors.ts"
import type { PreviewFile } from "../preview-file.ts"
import type { PreviewKind } from "./kinds/kind.ts"
import type { Loaded } from "./read-file.ts"

export interface LoadedFile {
  /** Nothing while the file loads for the first time. */
  loaded: Loaded<unknown> | undefined
  /** Another number for each time that it was loaded. */
  version: number
  /** Takes the place of what was loaded. */
  show: (loaded: Loaded<unknown>) => void
}

/** Another record of the same file loads it again; the old content stays until then. */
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
