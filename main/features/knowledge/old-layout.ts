import { cp, lstat, mkdir, readdir, rename, rm, rmdir, writeFile } from "node:fs/promises"
import { basename, dirname, extname, join } from "node:path"
import { cloudRoot, localRoot } from "../../../common/knowledge-notes.ts"
import { freeName } from "../../core/files/free-name.ts"
import { logger } from "../../core/logger.ts"
import { isSkipped } from "./skipped-names.ts"

const mark = ".layout-2"

/**
 * Vaults once had a folder for each of the two roots, and numbers in front of the names: "01-Projects". Only once per
 * vault, since "24-12-plan.md" is a name too. What has no place in the new layout goes to `attic`.
 */
export async function moveOldLayout(vault: string, attic: string): Promise<void> {
  // Beside it, too: people put the vault of another program in its place, where such numbers belong to the names.
  const markBeside = vault + mark
  if (await exists(join(vault, mark))) return writeFile(markBeside, "")
  try {
    await emptyLocalFolder(join(vault, localRoot), vault)
  } catch (error) {
    // The notes stay where they are until the next start.
    logger.warn("The notes of the old layout could not be moved:", error)
    return
  }
  await putAway(join(vault, localRoot), attic)
  await putAway(join(vault, cloudRoot), attic)
  const names = (await exists(markBeside)) ? [] : await readdir(vault)
  const numbered = names.filter(name => !isSkipped(name) && /^\d\d-[^.]/.test(name))
  // Ahead of the names: whoever is interrupted now must not shorten them twice.
  await writeFile(join(vault, mark), "")
  await writeFile(markBeside, "")
  for (const name of numbered) await move(join(vault, name), join(vault, name.slice(3)))
}

const exists = (path: string) =>
  lstat(path).then(
    () => true,
    () => false,
  )

async function emptyLocalFolder(folder: string, vault: string): Promise<void> {
  const names = await readdir(folder).catch(() => [])
  for (const name of names) if (!isSkipped(name)) await move(join(folder, name), join(vault, name))
}

async function putAway(folder: string, attic: string): Promise<void> {
  if (!(await exists(folder))) return
  const isEmpty = await rmdir(folder).then(
    () => true,
    () => false,
  )
  if (!isEmpty) await move(folder, freeName(join(attic, basename(folder))))
}

async function move(source: string, wanted: string): Promise<void> {
  const ending = (await lstat(source)).isDirectory() ? "" : extname(wanted)
  const target = (await exists(wanted))
    ? `${wanted.slice(0, wanted.length - ending.length)}-${Date.now()}${ending}`
    : wanted
  await mkdir(dirname(target), { recursive: true })
  try {
    await rename(source, target)
  } catch {
    await cp(source, target, { recursive: true, force: false, errorOnExist: true })
    await rm(source, { recursive: true })
  }
}
