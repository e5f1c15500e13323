import { realTarget } from "../core/files/real-path.ts"
import { versionOf } from "./text-file.ts"

/** Kept with the result of a call: by it a later one knows whether the model has seen all that a file holds. */
export type SeenFiles = Record<string, SeenFile>

type SeenFile = {
  /** The file after the call (`versionOf`). */
  version: string
  /** The rest, which the call did not show or write, is as it was in this version. */
  restOf?: string
}

/** To be called right after the file was written, or with the version from before it was read. */
export function seenFile(path: string, restOf?: string, version = versionOf(path)): SeenFiles {
  return version ? { [realTarget(path)]: { version, ...(restOf !== undefined && { restOf }) } } : {}
}
