import { readdirSync, statSync } from "node:fs"
import { join } from "node:path"
import { isOnNetworkDrive } from "../../../core/files/network-drives.ts"
import { stableJson } from "../../stable-json.ts"

/** The form in which the cache stores and compares what a task depends on. */
export const canonicalJson = stableJson

/**
 * Returns a text that changes with a file's kind, time or size, or with those of a link's target. Synchronous: for the
 * fifty files of a launch, the way to another thread and back takes ten times as long as the check itself.
 */
export function fileSignature(path: string): string {
  try {
    const found = statSync(path, { throwIfNoEntry: false })
    if (!found) return "missing"
    return `${found.isDirectory() ? "dir" : "file"}:${Math.round(found.mtimeMs)}:${found.size}`
  } catch {
    return "missing"
  }
}

export function dirSignature(path: string, limit = 200): string {
  // A network drive that doesn't respond would freeze the application.
  if (isOnNetworkDrive(path) || fileSignature(path) === "missing") return "missing"
  try {
    const entries = readdirSync(path, { withFileTypes: true })
    // Without `localeCompare`: loading the rules of a language takes longer than everything else here.
    entries.sort((one, other) => (one.name < other.name ? -1 : 1))
    const lines = entries.slice(0, limit).map(entry => {
      const kind = entry.isDirectory() ? "dir" : entry.isSymbolicLink() ? "symlink" : "file"
      const place = join(path, entry.name)
      const isUnsafe = entry.isSymbolicLink() && isOnNetworkDrive(place)
      return `${entry.name}:${kind}:${isUnsafe ? "on a network drive" : fileSignature(place)}`
    })
    return canonicalJson(lines)
  } catch {
    return "missing"
  }
}
