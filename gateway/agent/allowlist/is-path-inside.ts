import { sep } from "node:path"
import { realTarget } from "../../core/files/real-path.ts"

/** Whether `file` is `place` or lies below it. Follows links and ignores case. */
export function isPathInside(place: string, file: string): boolean {
  const path = realTarget(file).toLowerCase()
  const target = targetOf(place)?.toLowerCase()
  return target !== undefined && (path === target || path.startsWith(target + sep))
}

/** Returns undefined if the place can't be reached: then no file is below it. */
function targetOf(place: string): string | undefined {
  try {
    return realTarget(place)
  } catch {
    return undefined
  }
}
