import { randomUUID } from "node:crypto"
import { replaceFile } from "../../core/files/replace-file.ts"
import { statePath } from "../../core/paths.ts"

const maxNameLength = 40

/** Stores an image under a name that describes it, and returns its path. */
export function saveImage(bytes: Uint8Array, about: string, extension: string): string {
  // Only letters and digits: the page recognises the path in a text by its form.
  const words = about.match(/[\p{L}\p{N}]+/gu)?.join("-") ?? ""
  const name = [...words].slice(0, maxNameLength).join("").replace(/-$/, "") || "picture"
  const path = statePath("media", "generated", `${name}-${randomUUID().slice(0, 8)}.${extension}`)
  replaceFile(path, Buffer.from(bytes), { mode: 0o600 })
  return path
}
