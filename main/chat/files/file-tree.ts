import type { Dirent, Stats } from "node:fs"
import { lstat, readdir, stat } from "node:fs/promises"
import { basename, join } from "node:path"
import type { FileTreeNode } from "../../../common/file-refs.ts"
import { isOnNetworkDrive, unresponsiveDrivesBelow } from "../../core/files/network-drives.ts"

/** Folders that programs fill with so many files that nothing else would be seen. */
const skippedFolders = new Set([
  "node_modules",
  ".venv",
  "__pycache__",
  ".git",
  "dist",
  "build",
  ".next",
  ".turbo",
  ".cache",
])

/** `size` and `mtimeMs` are undefined if the status hasn't been queried yet. */
type Entry = Pick<Dirent, "name" | "isDirectory" | "isFile"> & Partial<Pick<Stats, "size" | "mtimeMs">>

interface TreeOptions {
  maxDepth?: unknown
  maxNodes?: unknown
  includeHidden?: unknown
}

/** Reads a folder's files and subfolders. `truncated` is true if there are more than `maxNodes`. */
export async function readFileTree(folder: string, options: TreeOptions) {
  const maxDepth = clamp(options.maxDepth, 6, 12)
  const maxNodes = clamp(options.maxNodes, 5000, 50_000)
  const showsHidden = options.includeHidden === true
  const collator = new Intl.Collator()
  let count = 0
  let truncated = false

  const isVisible = (folder: string, name: string) =>
    (showsHidden || !name.startsWith(".")) && !unresponsive.includes(join(folder, name))
  const isShown = (entry: Entry) => (entry.isDirectory() ? !skippedFolders.has(entry.name) : entry.isFile())

  /**
   * Yields the entries of a folder on a network drive, which can be slow or hang. Queries only three at once: Node's
   * pool has four threads, and one is left for others. GNOME's network folders don't report types, so `withFileTypes`
   * would query all entries at once, and throw if a colleague's program deletes one meanwhile, such as a lock file.
   */
  async function* entriesWithStatus(folder: string): AsyncGenerator<Entry> {
    const names = (await readdir(folder).catch(() => [])).filter(name => isVisible(folder, name))
    while (names.length) {
      const queries = names.splice(0, 3).map(async name => {
        return Object.assign(await lstat(join(folder, name)), { name })
      })
      for (const query of await Promise.allSettled(queries))
        if (query.status === "fulfilled") yield query.value
    }
  }

  async function childrenOf(path: string, relPath: string, depth: number): Promise<FileTreeNode[]> {
    if (depth > maxDepth || truncated) return []
    const entries = isSlow
      ? entriesWithStatus(path)
      : await readdir(path, { withFileTypes: true }).catch(() => [])
    const children: (FileTreeNode | Promise<FileTreeNode>)[] = []
    for await (const entry of entries) {
      if (!isVisible(path, entry.name) || !isShown(entry)) continue
      if (count >= maxNodes) {
        truncated = true
        break
      }
      count++
      const node = nodeOf(entry, path, relPath, depth)
      // Folders are read one after another, so that the limit always truncates at the same place.
      children.push(entry.isDirectory() ? await node : node)
    }
    const nodes = await Promise.all(children)
    return nodes.sort((a, b) => Number(b.isDir) - Number(a.isDir) || collator.compare(a.name, b.name))
  }

  async function nodeOf(entry: Entry, parent: string, parentRelPath: string, depth: number) {
    const { name } = entry
    const absPath = join(parent, name)
    const relPath = parentRelPath ? `${parentRelPath}/${name}` : name
    const { size, mtimeMs: mtime } = entry
    const stats = size !== undefined && mtime !== undefined ? { size, mtime } : await statusOf(absPath)
    if (!entry.isDirectory()) return { name, relPath, absPath, isDir: false, ...stats }
    const children = await childrenOf(absPath, relPath, depth + 1)
    return { name, relPath, absPath, isDir: true, ...(stats && { mtime: stats.mtime }), children }
  }

  const isSlow = isOnNetworkDrive(folder)
  const unresponsive = await unresponsiveDrivesBelow(folder)
  const { mtimeMs: mtime } = await stat(folder)
  const children = await childrenOf(folder, "", 1)
  const root: FileTreeNode = {
    name: basename(folder) || folder,
    relPath: "",
    absPath: folder,
    isDir: true,
    mtime,
    children,
  }
  return { root, truncated }
}

function clamp(value: unknown, fallback: number, max: number): number {
  return Number.isFinite(value) ? Math.min(max, Math.max(1, value as number)) : fallback
}

async function statusOf(path: string): Promise<{ size: number; mtime: number } | undefined> {
  try {
    const { size, mtimeMs } = await stat(path)
    return { size, mtime: mtimeMs }
  } catch {
    return undefined
  }
}
