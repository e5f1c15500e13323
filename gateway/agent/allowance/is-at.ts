import { sep } from "node:path"
import { realTarget } from "../../config/real-target.ts"

/** Whether a file is this place or lies in it, in whatever way both are written. */
export function isAt(place: string, file: string): boolean {
  const path = realTarget(file).toLowerCase()
  const target = targetOf(place)?.toLowerCase()
  return target !== undefined && (path === target || path.startsWith(target + sep))
}

/** Nothing for a place that can't be reached: no file is there. */
function targetOf(place: string): string | undefined {
  try {
    return realTarget(place)
  } catch {
    return undefined
  }
}
