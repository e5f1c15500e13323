import { constants } from "node:fs"
import { copyFile, lstat, mkdir, readdir } from "node:fs/promises"
import { join } from "node:path"
import { requireResponsiveDrive } from "../../core/files/network-drives.ts"
import { migrateLegacyLayout } from "./legacy-layout.ts"
import { isNoteName } from "./note-paths.ts"
import { completeInterruptedWrites } from "./save-text.ts"
import { isSkipped } from "./skipped-names.ts"

/**
 * Prepares the folder of notes: completes interrupted writes, moves notes of the old layout, and adds those of a skill.
 * `home` is the gateway's home folder.
 */
export async function prepareVault(home: string, vault: string): Promise<void> {
  await mkdir(vault, { recursive: true })
  await completeInterruptedWrites(vault)
  await migrateLegacyLayout(vault, join(home, "knowledge-old"))
  await addSkillNotes(join(home, "skills/obsidian-skills"), vault).catch(() => {})
}

/** Adds notes that a skill contains. Existing notes stay as they are. */
async function addSkillNotes(source: string, vault: string): Promise<void> {
  await requireResponsiveDrive(source)
  // Among somebody else's skills, it can be a link to a private folder, and others may read the vault.
  if ((await lstat(source)).isSymbolicLink()) return
  for (const file of await readdir(source, { withFileTypes: true })) {
    if (!file.isFile() || !isNoteName(file.name) || isSkipped(file.name)) continue
    const copying = copyFile(join(source, file.name), join(vault, file.name), constants.COPYFILE_EXCL)
    await copying.catch(error => {
      if (error.code !== "EEXIST") throw error
    })
  }
}
