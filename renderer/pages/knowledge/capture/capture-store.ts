import { create } from "zustand"
import { persistStore } from "../persist-store.ts"

export interface CaptureFile {
  id: string
  name: string
  size: number
  /** Set for a dropped file. */
  path?: string
  /** Set for a file without a path, unless it is too large for a note. */
  content?: File
}

const empty = { isOpen: false, title: "", category: "", text: "", files: [] as CaptureFile[] }

export type Capture = typeof empty

/** The values of the form for a new note. They are persistent. */
export const useCaptureStore = create<Capture>()(() => empty)
persistStore("capture", useCaptureStore, {
  part: capture => capture,
  // The user may have started to type before the stored values were read.
  join: (kept, { isOpen, title, category, text, files }) => ({
    ...kept,
    isOpen: isOpen || kept.isOpen,
    title: title || kept.title,
    category: category || kept.category,
    text: [kept.text, text].filter(Boolean).join("\n"),
    files: [...kept.files, ...files],
  }),
})

export const changeCapture = useCaptureStore.setState

export const clearCapture = (): void => changeCapture(empty)

export const toggleCapture = (): void => changeCapture(({ isOpen }) => ({ isOpen: !isOpen }))

const maxTextBytes = 2 * 1024 * 1024

export function addFiles(added: { file: File; path?: string }[]): void {
  const [first, ...others] = added
  if (!first) return
  const files = added.map(({ file, path }) => ({
    ...{ id: crypto.randomUUID(), name: file.name, size: file.size, path },
    ...(!path && file.size <= maxTextBytes && { content: file }),
  }))
  changeCapture(({ title, files: before }) => ({
    title: title || others.length ? title : first.file.name.replace(/\.[^.]*$/, ""),
    files: [...before, ...files],
  }))
}

export const removeFile = (id: string): void =>
  changeCapture(({ files }) => ({ files: files.filter(file => file.id !== id) }))
