import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { isPlainObject } from "../../../../common/plain-object.ts"

export const sourceVersion = "2026.6.5"
export const targetVersion = "2026.7.1"

/** How far the upgrade is: the snapshot exists, or the new gateway has been ready and the snapshot is removed. */
export interface UpgradeMarker {
  schemaVersion: 1
  sourceVersion: typeof sourceVersion
  targetVersion: typeof targetVersion
  status: "snapshot-created" | "gateway-ready"
  createdAt: string
  completedAt?: string
  /** The paths of the copied files within the snapshot. */
  files: string[]
}

export function upgradePaths(stateDir: string) {
  const folder = join(stateDir, "migrations")
  const base = join(folder, `tessro-brantlix-${targetVersion}`)
  return { folder, snapshotDir: `${base}.snapshot`, marker: `${base}.json` }
}

function isValidUpgradeMarker(value: unknown): value is UpgradeMarker {
  return (
    isPlainObject(value) &&
    value.schemaVersion === 1 &&
    value.sourceVersion === sourceVersion &&
    value.targetVersion === targetVersion &&
    (value.status === "snapshot-created" || value.status === "gateway-ready") &&
    typeof value.createdAt === "string" &&
    (value.completedAt === undefined || typeof value.completedAt === "string") &&
    Array.isArray(value.files) &&
    value.files.every(file => typeof file === "string")
  )
}

/** Returns undefined if there is no marker. Throws if it is invalid. */
export async function readUpgradeMarker(path: string): Promise<UpgradeMarker | undefined> {
  let text: string
  try {
    text = await readFile(path, "utf8")
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined
    throw error
  }
  const marker: unknown = JSON.parse(text)
  if (!isValidUpgradeMarker(marker)) throw new Error(`Invalid Brantlix upgrade marker: ${path}`)
  return marker
}
