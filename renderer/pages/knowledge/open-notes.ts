import type { KnowledgeEntry } from "../../../common/host/knowledge.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { draftsRead, isChanged, notesNow, setDraft, setNotes } from "./notes-store.ts"

const nothingOpen = { selected: undefined, note: undefined, isOpening: false }

let reading = Promise.resolve()
let next: Promise<void> | undefined

/** Reads a large vault once at a time, however fast the user goes from note to note. */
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
    // Reading a long answer and drawing it are a task each: together they would hold up the page.
    await new Promise(resolve => setTimeout(resolve))
    setNotes({ root, entries: withUnsavedNotes(entries) })
  } finally {
    setNotes({ isLoading: false })
  }
}

/** A note that somebody else has removed or renamed is still listed while it has unsaved text. */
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

/** Answers whether the user still wants to see it when it is there. */
export async function openNote({
  relPath,
  ctime,
}: Pick<KnowledgeEntry, "relPath" | "ctime">): Promise<boolean> {
  leaveUnchangedDraft()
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

/** Only text that would be lost keeps a note in edit mode. */
function leaveUnchangedDraft(): void {
  const { note, drafts } = notesNow()
  const draft = note && drafts[note.relPath]
  if (draft && !isChanged(draft)) setDraft(note.relPath, undefined)
}

export const leaveNotes = (): void =>
  setNotes(({ selected, last }) => ({ ...nothingOpen, last: selected ?? last }))

/** When none is selected: the one that was open last, or the first. */
export async function openAnyNote(): Promise<void> {
  const { selected, last, entries = [] } = notesNow()
  if (selected !== undefined) return
  const note = findNote(entries, ({ relPath }) => relPath === last) ?? findNote(entries, () => true)
  if (note) await openNote(note)
}

/** Agents write notes too, and so do other programs. */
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
