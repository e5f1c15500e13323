import type { Stats } from "node:fs"
import { lstat, readdir } from "node:fs/promises"
import { join } from "node:path"

export interface SnapshotFile {
  sourcePath: string
  /** Relative to the snapshot, with "/" on every system. */
  snapshotPath: string
}

const databaseFiles = ["brantlix.sqlite", "brantlix.sqlite-wal", "brantlix.sqlite-shm"]
const agentFiles = ["auth-profiles.json", "brantlix-agent.sqlite"]

/**
 * Lists the files without which an older gateway's state can't be restored. Links are left out, since they may lead
 * anywhere.
 */
export async function collectUpgradeSnapshotFiles(
  stateDir: string,
  configPath: string,
): Promise<SnapshotFile[]> {
  const inState = (path: string, folder = ""): SnapshotFile => ({
    sourcePath: join(stateDir, path),
    snapshotPath: folder + path,
  })
  const candidates = [
    { sourcePath: configPath, snapshotPath: "config/brantlix.json" },
    ...databaseFiles.flatMap(name => [name, `state/${name}`].map(path => inState(path, "state-files/"))),
    ...(await agentIds(stateDir)).flatMap(id =>
      agentFiles.map(name => inState(`agents/${id}/agent/${name}`)),
    ),
  ]
  const found = await Promise.all(candidates.map(async file => (await statOf(file.sourcePath))?.isFile()))
  return candidates
    .filter((_, index) => found[index])
    .sort((one, other) => one.snapshotPath.localeCompare(other.snapshotPath))
}

async function agentIds(stateDir: string): Promise<string[]> {
  const folder = join(stateDir, "agents")
  if (!(await statOf(folder))?.isDirectory()) return []
  const entries = await readdir(folder, { withFileTypes: true })
  return entries.filter(entry => entry.isDirectory()).map(entry => entry.name)
}

/** Returns undefined if nothing is at the path. */
export async function statOf(path: string): Promise<Stats | undefined> {
  try {
    return await lstat(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined
    throw error
  }
}
