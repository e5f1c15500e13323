import { lstat, mkdir, readdir, rename, rmdir, writeFile } from "node:fs/promises"
import { basename, dirname, extname, join } from "node:path"
import { cloudRoot, localRoot } from "../../../common/knowledge-notes.ts"
import { copyWhole } from "../../core/files/copy-whole.ts"
import { removeLeftover } from "../../core/files/remove-leftover.ts"
import { unusedPath } from "../../core/files/unused-path.ts"
import { logger } from "../../core/logger.ts"
import { isSkipped } from "./skipped-names.ts"

const markName = ".layout-2"

/**
 * Moves the notes of an old vault to their new places. Vaults once had a folder for each of the two roots, and numbers
 * before the names, as in "01-Projects". This happens only once for each vault, since "24-12-plan.md" is a name as
 * well. What has no place in the new layout is moved to `attic`.
 */
export async function migrateLegacyLayout(vault: string, attic: string): Promise<void> {
  // A mark is also beside the vault: people replace the vault by that of another program, where such numbers belong to
  // the names.
  const markBeside = vault + markName
  if (await exists(join(vault, markName))) return writeFile(markBeside, "")
  try {
    await emptyLocalFolder(join(vault, localRoot), vault)
    await moveToAttic(join(vault, localRoot), attic)
    await moveToAttic(join(vault, cloudRoot), attic)
  } catch (error) {
    // The notes stay where they are until the next start.
    logger.warn("The notes of the old layout could not be moved:", error)
    return
  }
  const isFromOtherProgram = (await exists(markBeside)) || (await lstat(vault)).isSymbolicLink()
  const names = isFromOtherProgram ? [] : await readdir(vault)
  const numbered = names.filter(name => !isSkipped(name) && /^\d\d-[^.]/.test(name))
  // Written before the names are changed: if that is interrupted, they must not be shortened a second time.
  await writeFile(join(vault, markName), "")
  await writeFile(markBeside, "")
  for (const name of numbered) await move(join(vault, name), join(vault, name.slice(3)))
}

const exists = (path: string) =>
  lstat(path).then(
    () => true,
    () => false,
  )

async function emptyLocalFolder(folder: string, vault: string): Promise<void> {
  // In a vault that somebody else has made, this can be a link to any folder of the user's.
  const entry = await lstat(folder).catch(() => undefined)
  const names = entry?.isDirectory() ? await readdir(folder).catch(() => []) : []
  for (const name of names) if (!isSkipped(name)) await move(join(folder, name), join(vault, name))
}

async function moveToAttic(folder: string, attic: string): Promise<void> {
  if (!(await exists(folder))) return
  const isEmpty = await rmdir(folder).then(
    () => true,
    () => false,
  )
  if (!isEmpty) await move(folder, unusedPath(join(attic, basename(folder))))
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
    // The target is on another disk.
    await copyWhole(source, target)
    await removeLeftover(source)
  }
}
