import { create } from "zustand"
import type { KnowledgeEntry } from "../../../common/host/knowledge.ts"
import { persistStore } from "./persist-store.ts"

export interface OpenNote {
  relPath: string
  absPath: string
  content: string
  readOnly: boolean
  /** The time of creation, in epoch milliseconds. */
  ctime: number
}

export interface Draft {
  /** With "\n" as line breaks: a text field returns no others. */
  text: string
  /** The note's content when the editing began. */
  base: string
}

interface NotesStore {
  root?: string
  entries?: KnowledgeEntry[]
  isLoading: boolean
  /** The path of the note that the user has selected. It may still be loading. */
  selected?: string
  isOpening: boolean
  note?: OpenNote
  /** The path of the note that was open when the page was left. */
  last?: string
  /** By path. A note that has a draft is being edited. */
  drafts: Record<string, Draft>
}

export const useNotesStore = create<NotesStore>()(() => ({ isLoading: false, isOpening: false, drafts: {} }))

export const notesNow = useNotesStore.getState
export const setNotes = useNotesStore.setState

export function setDraft(relPath: string, draft: Draft | undefined): void {
  const { [relPath]: _, ...others } = notesNow().drafts
  setNotes({ drafts: draft ? { ...others, [relPath]: draft } : others })
}

export const normalizeLineBreaks = (text: string): string => text.replaceAll("\r\n", "\n")

export const isChanged = ({ text, base }: Draft): boolean => text !== normalizeLineBreaks(base)

/**
 * Persists the drafts, and resolves once those of the last session are read. The note that was edited last is then
 * opened first.
 */
export const draftsRead: Promise<void> = persistStore("note-drafts", useNotesStore, {
  part: ({ drafts }) => drafts,
  join(kept, { drafts, last }) {
    const unsaved = Object.entries(kept).filter(([, draft]) => isChanged(draft))
    return { drafts: { ...Object.fromEntries(unsaved), ...drafts }, last: last ?? unsaved.at(-1)?.[0] }
  },
})
