import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { isPlainObject } from "../../../core/plain-object.ts"

export const sourceVersion = "2026.6.5"
export const targetVersion = "2026.7.1"

/** How far the update is: the snapshot exists, or the new gateway has reported ready and it is gone again. */
export interface UpgradeMarker {
  schemaVersion: 1
  sourceVersion: typeof sourceVersion
  targetVersion: typeof targetVersion
  status: "snapshot-created" | "gateway-ready"
  createdAt: string
  completedAt?: string
  /** The copied files, as they lie in the snapshot. */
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

/** Undefined when there is none. Fails for one that makes no sense. */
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
