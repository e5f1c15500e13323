import { randomUUID } from "node:crypto"
import { replaceFile } from "../../core/files/write-file-atomic.ts"
import { statePath } from "../../core/paths.ts"

const longestName = 40

/** Keeps a picture under a name that tells what it shows, and answers its path. */
export function savePicture(bytes: Uint8Array, about: string, ending: string): string {
  // Nothing else: the path is found by its form in the text that names it.
  const words = about.match(/[\p{L}\p{N}]+/gu)?.join("-") ?? ""
  const name = [...words].slice(0, longestName).join("").replace(/-$/, "") || "picture"
  const path = statePath("media", "generated", `${name}-${randomUUID().slice(0, 8)}.${ending}`)
  replaceFile(path, Buffer.from(bytes), { mode: 0o600 })
  return path
}
