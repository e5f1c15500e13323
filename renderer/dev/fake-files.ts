/*
 * Serves one set of sample files below whatever folder the page names. A path is matched to a
 * sample by its ending, and its content comes from the last write to that path or else from the
 * sample. Text reads and stat build on the same binary read, while the folder tree is derived from
 * the sample names alone.
 */
import type { FileTreeNode } from "../../common/file-refs.ts"
import type { FileFailure } from "../../common/host/files.ts"
import type { HostService } from "../../common/host-api.ts"
import { fileTypeFields } from "../files/file-types.ts"
import { sampleFiles } from "./sample-files.ts"

/** Simulates folders, each with the same small project. Saved files last until the page reloads. */

const written = new Map<string, string>()
/**
 * One modification time for all files and folders: the moment this module was loaded.
 */
const changed = Date.now()

/**
 * The slash before the name makes whole path parts match: "/x/my-notes.md" doesn't end in
 * "/notes.md".
 */
const sampleNameOf = (path: string) => Object.keys(sampleFiles).find(name => path.endsWith(`/${name}`))

async function read(path: string) {
  const name = sampleNameOf(path)
  if (!name) return { ok: false, error: "notFound" } satisfies FileFailure
  // Writes are kept by full path, so the same sample can differ between two folders.
  const content = written.get(path) ?? (await sampleFiles[name]!())
  const data = typeof content === "string" ? new TextEncoder().encode(content) : content
  const { mimeType } = fileTypeFields(path)
  return { ok: true as const, data, mimeType, size: data.length, readOnly: false }
}

async function readText(path: string) {
  const file = await read(path)
  if (!file.ok) return file
  // A zero byte near the start marks a file as binary; only the first 8192 bytes are searched.
  if (file.data.subarray(0, 8192).includes(0)) return { ok: false, error: "binary", size: file.size } as const
  // Despite its name, "ignoreBOM" keeps a byte order mark in the text, so that saving doesn't drop
  // it.
  const content = new TextDecoder("utf-8", { ignoreBOM: true }).decode(file.data)
  // U+FFFD replaces bytes that aren't valid UTF-8. Saving such text would lose them, hence
  // read-only.
  return { ...file, content, readOnly: content.includes("\ufffd") }
}

function folderOf(root: string, relPath: string): FileTreeNode {
  // Stays empty for the root, so that every sample name starts with it.
  const start = relPath && `${relPath}/`
  // The set merges files of one folder: "src/a.ts" and "src/b.ts" give "src" once.
  const names = new Set(
    Object.keys(sampleFiles)
      .filter(name => name.startsWith(start))
      .map(name => name.slice(start.length).split("/")[0]!),
  )
  const children = [...names].map((name): FileTreeNode => {
    const path = start + name
    // A path that isn't itself a sample's name can only be a folder on the way to one.
    if (!(path in sampleFiles)) return folderOf(root, path)
    return { name, relPath: path, absPath: `${root}/${path}`, isDir: false, size: 520, mtime: changed }
  })
  const name = (relPath || root).split("/").at(-1)!
  return { name, relPath, absPath: `${root}/${relPath}`, isDir: true, mtime: changed, children }
}

export const fakeFiles: Partial<HostService<"files">> = {
  listTree: ({ path }) => ({ ok: true, root: folderOf(path, ""), truncated: false }),
  readText: ({ path }) => readText(path),
  readBinary: ({ path }) => read(path),
  readWorkspaceText: ({ workspaceRoot, relativePath }) => readText(`${workspaceRoot}/${relativePath}`),
  readWorkspaceBinary: ({ workspaceRoot, relativePath }) => read(`${workspaceRoot}/${relativePath}`),
  async stat({ path }) {
    const file = await read(path)
    return file.ok ? { ...file, mtime: changed, isFile: true, isDir: false } : file
  },
  writeText({ path, content }) {
    written.set(path, content)
    return { ok: true }
  },
}
