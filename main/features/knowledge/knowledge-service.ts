import { join } from "node:path"
import type { HostService } from "../../../common/host-api.ts"
import { localRoot } from "../../../common/knowledge-notes.ts"
import { fieldsOf } from "../../../common/plain-object.ts"
import { requireResponsiveDrive } from "../../core/files/network-drives.ts"
import { stringOrEmpty } from "../../core/text-of.ts"
import { getBrantlixHome } from "../../gateway/config/paths.ts"
import { addNote, deleteNote, readNote, writeNote } from "./notes.ts"
import { prepareVault } from "./prepare-vault.ts"
import { searchNotes } from "./search.ts"
import { readTree } from "./tree.ts"

export function createKnowledgeHostService(): HostService<"knowledge"> {
  const home = getBrantlixHome()
  const root = join(home, "knowledge")
  let preparation: Promise<void> | undefined

  /** Prepares the vault once. After a failure, the next action retries. */
  async function openVault(): Promise<{ success: true; root: string }> {
    // The vault can be a link to a network drive. If that doesn't respond, each access blocks one of the four threads
    // that Node has for files, and four of them would block all other files, too.
    await requireResponsiveDrive(root)
    preparation ??= prepareVault(home, root).catch(error => {
      preparation = undefined
      throw error
    })
    await preparation
    return { success: true, root }
  }

  return {
    vault: openVault,
    tree: async () => ({ ...(await openVault()), entries: await readTree(root) }),
    read: async payload => ({ ...(await openVault()), ...(await readNote(root, fieldsOf(payload).relPath)) }),
    async write(payload) {
      const { relPath, content } = fieldsOf(payload)
      return { ...(await openVault()), ...(await writeNote(root, relPath, content)) }
    },
    async delete(payload) {
      await openVault()
      await deleteNote(root, fieldsOf(payload).relPath)
      return { success: true }
    },
    ingest: async payload => ({ ...(await openVault()), ...(await addNote(root, fieldsOf(payload))) }),
    async search(payload) {
      const vault = await openVault()
      const [results = []] = await searchNotes(root, [stringOrEmpty(fieldsOf(payload).query)])
      return { ...vault, results }
    },
    async searchAll(payload) {
      const vault = await openVault()
      const { queries } = fieldsOf(payload)
      const texts = Array.isArray(queries) ? queries.map(stringOrEmpty) : []
      // The root's name is part of every path, so it is skipped: "知识" would find all notes.
      return { ...vault, results: await searchNotes(root, texts, localRoot.length) }
    },
  }
}
