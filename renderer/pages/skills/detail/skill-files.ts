import type { DirEntry } from "../../../../common/host/files.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { fileTypeFields } from "../../../files/file-types.ts"
import type { PreviewFile } from "../../../files/preview-file.ts"
import { categoryOf, type SkillFileCategory } from "./file-category.ts"

const maxDepth = 3
const maxFiles = 400

const skippedFolders = ["node_modules", "__pycache__", "dist", "build"]

export interface SkillFileEntry extends PreviewFile {
  /** Relative to the skill's folder, with "/" on every system. */
  relativePath: string
  category: SkillFileCategory
  size: number
}

export type SkillFileGroups = Record<"docs" | "scripts" | "hooks" | "assets" | "others", SkillFileEntry[]>

/** Returns the files in a skill's folder. Rejects if the folder can't be read. */
export async function scanSkillFiles(folder: string): Promise<SkillFileGroups> {
  const root = withSlashes(folder).replace(/\/+$/, "")
  const files: SkillFileEntry[] = []

  async function scan(path: string, depth: number) {
    const listing = await hostApi.files.listDir(path)
    if (!listing.ok) {
      if (depth === 1) throw new Error(listing.error)
      return
    }
    for (const entry of listing.entries) {
      if (files.length >= maxFiles) return
      if (entry.name.startsWith(".")) continue
      if (!entry.isDir) files.push(describe(entry, root))
      else if (depth < maxDepth && !skippedFolders.includes(entry.name)) await scan(entry.path, depth + 1)
    }
  }
  await scan(folder, 1)

  const group = (wanted: SkillFileCategory) =>
    files
      .filter(({ category }) => category === wanted)
      .sort(
        (a, b) =>
          Number(isSkillText(b)) - Number(isSkillText(a)) || a.relativePath.localeCompare(b.relativePath),
      )
  return {
    docs: group("doc"),
    scripts: group("script"),
    hooks: group("hook"),
    assets: group("asset"),
    others: group("other"),
  }
}

function describe({ path, name, size }: DirEntry, root: string): SkillFileEntry {
  const slashed = withSlashes(path)
  const relativePath = slashed.startsWith(`${root}/`) ? slashed.slice(root.length + 1) : slashed
  return {
    filePath: path,
    fileName: name,
    relativePath,
    size,
    category: categoryOf(relativePath),
    ...fileTypeFields(name),
  }
}

const withSlashes = (path: string) => path.replaceAll("\\", "/")

const isSkillText = ({ fileName, category }: SkillFileEntry) =>
  category === "doc" && fileName.toLowerCase() === "skill.md"
