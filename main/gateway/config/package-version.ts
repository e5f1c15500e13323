import { readFileSync } from "node:fs"
import { join } from "node:path"
import { getBrantlixPackageRealDir } from "./paths.ts"

export function readGatewayPackageVersion(): string | undefined {
  try {
    const manifest = JSON.parse(readFileSync(join(getBrantlixPackageRealDir(), "package.json"), "utf8"))
    return typeof manifest.version === "string" ? manifest.version : undefined
  } catch {
    return undefined
  }
}

const pieces = (version: string | undefined) =>
  (version ?? "").split(/[.-]/).map(piece => Number.parseInt(piece, 10) || 0)

/**
 * Returns a negative number if `a` is older than `b`. Each part counts by its leading digits: "20beta" is 20. A
 * pre-release is never older than its release.
 */
export function compareGatewayVersions(a: string | undefined, b: string | undefined) {
  const left = pieces(a)
  const right = pieces(b)
  for (let at = 0; at < Math.max(left.length, right.length, 3); at++) {
    const difference = (left[at] ?? 0) - (right[at] ?? 0)
    if (difference !== 0) return difference
  }
  return 0
}
