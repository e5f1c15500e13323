import { realTarget } from "../core/files/real-path.ts"
import { versionOf } from "./text-file.ts"

/**
 * The files that a call has read or written, by path. Stored with its result: this is how a later call knows whether
 * the model has seen the whole file.
 */
export type SeenFiles = Record<string, SeenFile>

type SeenFile = {
  /** The version after the call (see `versionOf`). */
  version: string
  /** Set if the call showed or wrote only a part: the rest is as in this version. */
  restOf?: string
}

/** To be called immediately after the file was written, or with the version from before it was read. */
export function seenFile(path: string, restOf?: string, version = versionOf(path)): SeenFiles {
  return version ? { [realTarget(path)]: { version, ...(restOf !== undefined && { restOf }) } } : {}
}
