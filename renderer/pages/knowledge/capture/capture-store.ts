import { create } from "zustand"

export interface CaptureFile {
  id: string
  file: File
  /** Only a dropped file has one. */
  path?: string
}

const empty = { isOpen: false, title: "", category: "", text: "", files: [] as CaptureFile[] }

export type Capture = typeof empty

/** What the user is about to capture. It stays while another page is shown. */
export const useCaptureStore = create<Capture>()(() => empty)

export const changeCapture = useCaptureStore.setState

export const clearCapture = (): void => changeCapture(empty)

export const toggleCapture = (): void => changeCapture(({ isOpen }) => ({ isOpen: !isOpen }))

export function addFiles(added: Omit<CaptureFile, "id">[]): void {
  const [first, ...others] = added
  if (!first) return
  changeCapture(({ title, files }) => ({
    title: title || others.length ? title : first.file.name.replace(/\.[^.]*$/, ""),
    files: [...files, ...added.map(file => ({ ...file, id: crypto.randomUUID() }))],
  }))
}

export const removeFile = (id: string): void =>
  changeCapture(({ files }) => ({ files: files.filter(file => file.id !== id) }))
