import { sep } from "node:path"
import { realTarget } from "../../core/files/real-path.ts"

/** Whether a path is the file or folder `place`, or below it, with all links followed. Ignores case. */
export function isRealPathInsideIgnoringCase(path: string, place: string): boolean {
  const target = realTarget(path).toLowerCase()
  const root = reachableTarget(place)?.toLowerCase()
  return root !== undefined && (target === root || target.startsWith(root + sep))
}

/** Returns undefined if the place can't be reached: then no path is below it. */
function reachableTarget(place: string): string | undefined {
  try {
    return realTarget(place)
  } catch {
    return undefined
  }
}
