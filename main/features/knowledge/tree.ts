import type { Dirent, Stats } from "node:fs"
import { readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import type { KnowledgeEntry } from "../../../common/host/knowledge.ts"
import { cloudRoot, localRoot } from "../../../common/knowledge-notes.ts"
import { isNoteName } from "./note-paths.ts"
import { isSkipped } from "./skipped-names.ts"

const maxDepth = 8

/** Returns two roots: that of the vault, and an empty one for notes in the cloud, which aren't supported. */
export async function readTree(vault: string): Promise<KnowledgeEntry[]> {
  const now = Date.now()
  const local = {
    name: localRoot,
    relPath: localRoot,
    absPath: vault,
    isDir: true,
    ...timesOf(await stat(vault)),
  }
  const cloud = { name: cloudRoot, relPath: cloudRoot, absPath: "", isDir: true, ctime: now, mtime: now }
  return [
    { ...local, children: await readFolder(local, await readdir(vault, { withFileTypes: true }), 1) },
    { ...cloud, children: [] },
  ]
}

async function readFolder(folder: KnowledgeEntry, files: Dirent[], level: number): Promise<KnowledgeEntry[]> {
  const isShown = (file: Dirent) =>
    !isSkipped(file.name) &&
    !(level === 1 && (file.name === localRoot || file.name === cloudRoot)) &&
    (file.isDirectory() || (file.isFile() && isNoteName(file.name)))
  const entries = await Promise.all(files.filter(isShown).map(file => readEntry(folder, file, level)))
  return entries.filter(entry => entry !== undefined).sort(newestFirst)
}

async function readEntry(
  folder: KnowledgeEntry,
  file: Dirent,
  level: number,
): Promise<KnowledgeEntry | undefined> {
  const absPath = join(folder.absPath, file.name)
  // The entry may have been removed meanwhile.
  const stats = await stat(absPath).catch(() => undefined)
  if (!stats) return undefined
  const isDir = file.isDirectory()
  const entry = {
    name: file.name,
    relPath: `${folder.relPath}/${file.name}`,
    absPath,
    isDir,
    ...timesOf(stats),
  }
  if (!isDir) return { ...entry, size: stats.size }
  const files = level < maxDepth ? await readdir(absPath, { withFileTypes: true }).catch(() => []) : []
  return { ...entry, children: await readFolder(entry, files, level + 1) }
}

/** Some file systems don't store when a file was created. */
const timesOf = ({ birthtimeMs, ctimeMs, mtimeMs }: Stats) => ({
  ctime: birthtimeMs || ctimeMs,
  mtime: mtimeMs,
})

/**
 * Created only when two names are compared for the first time: it takes 4 MB, and this module is loaded at every start.
 */
let names: Intl.Collator | undefined

function compareNames(one: string, other: string): number {
  names ??= new Intl.Collator("zh-CN")
  return names.compare(one, other)
}

const newestFirst = (a: KnowledgeEntry, b: KnowledgeEntry) =>
  b.ctime - a.ctime || compareNames(a.name, b.name)
