import { rm } from "node:fs/promises"
import { getBrantlixStateDir } from "../../config/paths.ts"
import { writeJsonDurably } from "./durable-write.ts"
import { statOf } from "./snapshot-files.ts"
import { readUpgradeMarker, type UpgradeMarker, upgradePaths } from "./upgrade-marker.ts"

/** Removes the snapshot of the older gateway's files, which is no longer needed once the new gateway works. */
export async function completeUpgradeSnapshot({ stateDir = getBrantlixStateDir() } = {}) {
  const { snapshotDir, marker: markerPath } = upgradePaths(stateDir)
  const marker = await readUpgradeMarker(markerPath)
  if (!marker) throw new Error(`Brantlix upgrade marker is missing: ${markerPath}`)
  const isReady = marker.status === "gateway-ready"
  if (isReady && !(await statOf(snapshotDir))) return { status: "already-completed" as const, snapshotDir }
  const completed: UpgradeMarker = isReady
    ? marker
    : { ...marker, status: "gateway-ready", completedAt: new Date().toISOString() }
  await writeJsonDurably(markerPath, completed)
  await rm(snapshotDir, { recursive: true, force: true })
  return { status: "removed" as const, snapshotDir }
}

let completion: ReturnType<typeof completeUpgradeSnapshot> | undefined

/** To be called each time the gateway is ready. Only a failed attempt is repeated. */
export function completeUpgradeSnapshotOnce() {
  completion ??= completeUpgradeSnapshot().catch(error => {
    completion = undefined
    throw error
  })
  return completion
}
