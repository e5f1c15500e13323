import { mkdir, readdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { requireResponsiveDrive } from "../../core/files/network-drives.ts"
import { logger } from "../../core/logger.ts"
import { migrateLegacyLayout } from "./legacy-layout.ts"
import { isNoteName, maxNoteBytes } from "./note-paths.ts"
import { openInside } from "./open-inside.ts"
import { completeInterruptedWrites } from "./save-text.ts"
import { isSkipped } from "./skipped-names.ts"

/**
 * Prepares the folder of notes: completes interrupted writes, moves notes of the old layout, and adds those of a skill.
 * `home` is the gateway's home folder.
 */
export async function prepareVault(home: string, vault: string): Promise<void> {
  await mkdir(vault, { recursive: true })
  await completeInterruptedWrites(vault)
  // In a vault that can only be read, nothing can be marked as done. Its notes can still be shown.
  await migrateLegacyLayout(vault, join(home, "knowledge-old")).catch(error =>
    logger.warn("The layout of the notes could not be checked:", error),
  )
  await addSkillNotes(join(home, "skills"), vault).catch(() => {})
}

/** Adds notes that a skill contains. Existing notes stay as they are. */
async function addSkillNotes(skills: string, vault: string): Promise<void> {
  const source = join(skills, "obsidian-skills")
  await requireResponsiveDrive(source)
  for (const file of await readdir(source, { withFileTypes: true })) {
    if (!file.isFile() || !isNoteName(file.name) || isSkipped(file.name)) continue
    // Among somebody else's skills, it can be behind a link to a private folder, and others may read the vault.
    await using note = await openInside(skills, join(source, file.name))
    // A sparse file would fill the disk.
    if ((await note.stat()).size > maxNoteBytes) continue
    const adding = writeFile(join(vault, file.name), await note.readFile(), { flag: "wx" })
    await adding.catch(error => {
      if (error.code !== "EEXIST") throw error
    })
  }
}
