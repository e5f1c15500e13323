import { copyFile, mkdir, rename, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { getBrantlixConfigPath, getBrantlixStateDir } from "../../config/paths.ts"
import { flushFile, flushFolder, writeJsonDurably } from "./durable-write.ts"
import { collectUpgradeSnapshotFiles, type SnapshotFile, statOf } from "./snapshot-files.ts"
import {
  readUpgradeMarker,
  sourceVersion,
  targetVersion,
  type UpgradeMarker,
  upgradePaths,
} from "./upgrade-marker.ts"

export interface SnapshotResult {
  status: "created" | "exists" | "completed"
  snapshotDir: string
  files: string[]
}

/**
 * Saves the files of the older gateway before the new one changes them for the first time, for the one upgrade that
 * `targetVersion` names. A new installation has none, and gets an empty snapshot. Nothing restores the files
 * automatically: they are for a repair by hand. Does nothing once the new gateway has been ready.
 */
export async function createUpgradeSnapshot({
  stateDir = getBrantlixStateDir(),
  configPath = getBrantlixConfigPath(),
} = {}): Promise<SnapshotResult> {
  const { folder, snapshotDir, marker: markerPath } = upgradePaths(stateDir)
  const draft = `${snapshotDir}.tmp`
  const removeDrafts = async () => {
    await rm(draft, { recursive: true, force: true })
    await rm(`${markerPath}.tmp`, { force: true })
  }

  await mkdir(folder, { recursive: true, mode: 0o700 })
  const marker = await readUpgradeMarker(markerPath)
  if (marker?.status === "gateway-ready") return { status: "completed", snapshotDir, files: marker.files }
  if (marker) {
    if (!(await statOf(snapshotDir))?.isDirectory())
      throw new Error(`Brantlix upgrade snapshot is missing: ${snapshotDir}`)
    await removeDrafts()
    return { status: "exists", snapshotDir, files: marker.files }
  }

  await removeDrafts()
  // Without its marker, a snapshot may be incomplete.
  await rm(snapshotDir, { recursive: true, force: true })
  const found = await collectUpgradeSnapshotFiles(stateDir, configPath)
  const files = found.map(file => file.snapshotPath)
  try {
    await copyDurably(found, draft)
    await rename(draft, snapshotDir)
    await flushFolder(folder)
    await writeJsonDurably(markerPath, {
      schemaVersion: 1,
      sourceVersion,
      targetVersion,
      status: "snapshot-created",
      createdAt: new Date().toISOString(),
      files,
    } satisfies UpgradeMarker)
  } catch (error) {
    await removeDrafts()
    throw error
  }
  return { status: "created", snapshotDir, files }
}

async function copyDurably(files: SnapshotFile[], folder: string): Promise<void> {
  await mkdir(folder, { mode: 0o700 })
  const folders = new Set([folder])
  for (const { sourcePath, snapshotPath } of files) {
    const copy = join(folder, snapshotPath)
    await mkdir(dirname(copy), { recursive: true, mode: 0o700 })
    await copyFile(sourcePath, copy)
    await flushFile(copy)
    for (let parent = dirname(copy); parent !== folder; parent = dirname(parent)) folders.add(parent)
  }
  const deepestFirst = [...folders].sort((one, other) => other.length - one.length)
  for (const path of deepestFirst) await flushFolder(path)
}
