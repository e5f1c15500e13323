import { localRoot, uncategorized } from "../../../common/knowledge-notes.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import {
  type Draft,
  isChanged,
  normalizeLineBreaks,
  notesNow,
  type OpenNote,
  setDraft,
  setNotes,
} from "./notes-store.ts"
import { openNote } from "./open-notes.ts"

export const startEditing = ({ relPath, content }: OpenNote): void =>
  setDraft(relPath, { text: normalizeLineBreaks(content), base: content })

export const stopEditing = ({ relPath }: OpenNote): void => setDraft(relPath, undefined)

export function changeText({ relPath }: OpenNote, text: string): void {
  const draft = notesNow().drafts[relPath]
  if (draft) setDraft(relPath, { ...draft, text })
}

/** Returns false, and writes nothing, if somebody else has changed the note since the editing began (a conflict). */
export async function saveNote({ relPath }: OpenNote, overwrite = false): Promise<boolean> {
  const draft = notesNow().drafts[relPath]!
  if (!overwrite && (await hasConflict(relPath, draft.base))) return false
  const { text } = draft
  const content = contentOf(draft)
  await hostApi.knowledge.write({ relPath, content })
  const { note, drafts } = notesNow()
  if (note?.relPath === relPath) setNotes({ note: { ...note, content } })
  // Text that was typed during the request still has to be saved.
  const typed = drafts[relPath]?.text ?? text
  setDraft(relPath, typed === text ? undefined : { text: typed, base: content })
  return true
}

const contentOf = ({ text, base }: Draft) => (base.includes("\r\n") ? text.replaceAll("\n", "\r\n") : text)

async function hasConflict(relPath: string, base: string): Promise<boolean> {
  try {
    return (await hostApi.knowledge.read(relPath)).content !== base
  } catch (error) {
    // Of the errors, only that of a file that is no valid note any more means a conflict. A deleted note is written
    // again, and writing reports any other problem.
    return errorMessage(error) === "invalidNote"
  }
}

export async function deleteNote({ relPath }: OpenNote): Promise<void> {
  const draft = notesNow().drafts[relPath]
  await hostApi.knowledge.delete(relPath)
  // Moves the unsaved text to the trash as well: the user may have wanted the button beside the one that deletes.
  if (draft && isChanged(draft)) {
    await hostApi.knowledge.write({ relPath, content: contentOf(draft) })
    await hostApi.knowledge.delete(relPath)
  }
  setDraft(relPath, undefined)
  if (notesNow().selected === relPath) setNotes({ selected: undefined, note: undefined })
}

let creation: Promise<void> | undefined

/** Creates one note at a time: until it is open, the focus stays on the button, and typing can press that again. */
export function createNote(name: string): Promise<void> {
  creation ??= writeNewNote(name).finally(() => {
    creation = undefined
  })
  return creation
}

async function writeNewNote(name: string): Promise<void> {
  const { relPath } = await hostApi.knowledge.write({
    relPath: `${localRoot}/${uncategorized}/${name}-${Date.now()}.md`,
    content: "# new knowledge\n\n",
  })
  if (await openNote({ relPath, ctime: Date.now() })) startEditing(notesNow().note!)
}
