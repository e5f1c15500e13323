import type { KnowledgeEntry } from "../../../common/host/knowledge.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { draftsRead, isChanged, notesNow, setDraft, setNotes } from "./notes-store.ts"

const nothingOpen = { selected: undefined, note: undefined, isOpening: false }

let reading = Promise.resolve()
let next: Promise<void> | undefined

/**
 * Reads the tree, one request at a time: for a large vault it takes longer than the user needs to go to the next note.
 * Calls during a request share the next one.
 */
export function loadTree(): Promise<void> {
  next ??= reading
    .catch(() => {})
    .then(() => {
      next = undefined
      reading = readTree()
      return reading
    })
  return next
}

async function readTree(): Promise<void> {
  setNotes({ isLoading: true })
  try {
    const { root, entries } = await hostApi.knowledge.tree()
    await draftsRead
    // Parsing a long response and rendering it would block the page if both were in one task.
    await new Promise(resolve => setTimeout(resolve))
    setNotes({ root, entries: withUnsavedNotes(entries) })
  } finally {
    setNotes({ isLoading: false })
  }
}

/**
 * Adds the notes that somebody else has removed or renamed while they have unsaved text, so that it can still be
 * reached.
 */
function withUnsavedNotes([local, ...others]: KnowledgeEntry[]): KnowledgeEntry[] {
  if (!local) return []
  const gone = Object.entries(notesNow().drafts)
    .filter(([path, draft]) => isChanged(draft) && !findNote([local], ({ relPath }) => relPath === path))
    .map(([relPath]) => ({
      name: relPath.split("/").at(-1)!,
      relPath,
      absPath: "",
      isDir: false,
      ctime: 0,
      mtime: 0,
    }))
  return [{ ...local, children: [...gone, ...(local.children ?? [])] }, ...others]
}

/** Opens a note. Returns false if the user has selected another one in the meantime. */
export async function openNote({
  relPath,
  ctime,
}: Pick<KnowledgeEntry, "relPath" | "ctime">): Promise<boolean> {
  discardUnchangedDraft()
  setNotes({ selected: relPath, isOpening: true })
  const isWanted = () => notesNow().selected === relPath
  try {
    const { absPath, content, readOnly } = await hostApi.knowledge.read(relPath).catch(error => {
      const draft = notesNow().drafts[relPath]
      if (!draft) throw error
      return { absPath: "", content: draft.base, readOnly: false }
    })
    if (isWanted()) setNotes({ note: { relPath, absPath, content, readOnly, ctime }, isOpening: false })
  } catch (error) {
    if (isWanted()) setNotes({ selected: notesNow().note?.relPath ?? relPath, isOpening: false })
    throw error
  }
  return isWanted()
}

/** Ends the editing of the open note, unless its text has changed. */
function discardUnchangedDraft(): void {
  const { note, drafts } = notesNow()
  const draft = note && drafts[note.relPath]
  if (draft && !isChanged(draft)) setDraft(note.relPath, undefined)
}

export const closeNotes = (): void =>
  setNotes(({ selected, last }) => ({ ...nothingOpen, last: selected ?? last }))

/** If no note is selected, opens the one that was open last, or the first. */
export async function openAnyNote(): Promise<void> {
  const { selected, last, entries = [] } = notesNow()
  if (selected !== undefined) return
  const note = findNote(entries, ({ relPath }) => relPath === last) ?? findNote(entries, () => true)
  if (note) await openNote(note)
}

/** Reloads the tree and the open note: agents and other programs write notes, too. */
export async function refreshNotes(): Promise<void> {
  await loadTree()
  const { note, drafts, entries = [] } = notesNow()
  if (!note || drafts[note.relPath]) return
  const listed = findNote(entries, ({ relPath }) => relPath === note.relPath)
  if (listed) await openNote(listed)
  else setNotes(nothingOpen)
}

function findNote(
  entries: KnowledgeEntry[],
  isMeant: (note: KnowledgeEntry) => boolean,
): KnowledgeEntry | undefined {
  for (const entry of entries) {
    const found = entry.isDir ? findNote(entry.children ?? [], isMeant) : isMeant(entry) && entry
    if (found) return found
  }
  return undefined
}
