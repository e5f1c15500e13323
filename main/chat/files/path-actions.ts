import { readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import type {
  BinaryFile,
  DirEntry,
  FileDone,
  FileFailure,
  FileStatus,
  FilesActions,
  TextFile,
} from "../../../common/host/files.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { writeFileAtomic } from "../../core/files/write-file-atomic.ts"
import { messageOf } from "../../core/text-of.ts"
import { fileTypeOf } from "../mime-types.ts"
import { fileStatus } from "./file-status.ts"
import { readFileTree } from "./file-tree.ts"
import { openForReading } from "./open-for-reading.ts"
import { type AdmittedPath, type Intent, resolveSandboxedPath } from "./path-gate.ts"
import { maxTextBytes, readBinary, readText } from "./read-limited.ts"
import { setShownFolder } from "./shown-folder.ts"

interface PathRules {
  writableRoots: () => string[]
  /** The error if the caller passes no path. */
  noPath: string
}

/** Actions on files and folders by path. They check whatever the caller passes. */
export function createPathActions({ writableRoots, noPath }: PathRules) {
  async function admit<T>(path: unknown, intent: Intent, action: (admitted: AdmittedPath) => Promise<T>) {
    if (typeof path !== "string" || !path.trim()) return failure(noPath)
    try {
      return await action(await resolveSandboxedPath(path, intent, writableRoots()))
    } catch (error) {
      const isMissing = (error as NodeJS.ErrnoException).code === "ENOENT"
      return failure(isMissing ? "notFound" : messageOf(error))
    }
  }

  return {
    readText: (path: unknown): Promise<TextFile> =>
      admit(path, "read", file => withFile(file, (handle, facts) => readText(handle, facts))),

    readBinary: (path: unknown, opts?: unknown): Promise<BinaryFile> =>
      admit(path, "read", file =>
        withFile(file, (handle, facts) =>
          readBinary(handle, facts, isPlainObject(opts) ? opts.maxBytes : undefined),
        ),
      ),

    async writeText(path: unknown, content: unknown): Promise<FileDone> {
      if (typeof content !== "string") return failure("invalidContent")
      if (Buffer.byteLength(content) > maxTextBytes) return failure("tooLarge")
      return admit(path, "write", async ({ path: target }) => {
        if (!(await stat(target)).isFile()) return failure("notFound")
        await writeFileAtomic(target, content)
        return { ok: true as const }
      })
    },

    stat: (path: unknown): Promise<FileStatus> =>
      admit(path, "read", async file => fileStatus(await stat(file.path), file.readOnly)),

    listDir: (path: unknown): Promise<{ ok: true; entries: DirEntry[] } | FileFailure> =>
      admit(path, "read", async ({ path: folder }) => ({ ok: true as const, entries: await list(folder) })),

    listTree: async (path: unknown, opts?: unknown): Promise<ReturnType<FilesActions["listTree"]>> =>
      admit(path, "read", async ({ path: folder }) => {
        if (!(await stat(folder)).isDirectory()) return failure("notDirectory")
        // Set before the tree is read: a large folder must not replace one that was requested after it.
        setShownFolder(folder)
        const tree = await readFileTree(folder, isPlainObject(opts) ? opts : {})
        return { ok: true as const, ...tree }
      }),
  }
}

const failure = (error: string): FileFailure => ({ ok: false, error })

async function withFile<T>(
  { path, readOnly }: AdmittedPath,
  read: (...file: Parameters<typeof readText>) => Promise<T>,
): Promise<T | FileFailure> {
  const handle = await openForReading(path)
  try {
    const stats = await handle.stat()
    if (!stats.isFile()) return failure("notFound")
    return await read(handle, { size: stats.size, mimeType: fileTypeOf(path), readOnly })
  } finally {
    await handle.close()
  }
}

async function list(folder: string): Promise<DirEntry[]> {
  const entries = await readdir(folder, { withFileTypes: true })
  return Promise.all(
    entries.map(async entry => {
      const path = join(folder, entry.name)
      const size = entry.isFile()
        ? await stat(path).then(
            ({ size }) => size,
            () => 0,
          )
        : 0
      return { name: entry.name, path, isDir: entry.isDirectory(), size }
    }),
  )
}
