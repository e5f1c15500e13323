import type { ComponentType } from "react"
import type { PreviewFile } from "../../preview-file.ts"
import type { Loaded } from "../read-file.ts"

/** Where a file is looked at: the panel's Preview tab, its Workspace tab, or a sheet over another page. */
export type PreviewPlace = "preview" | "workspace" | "sheet"

export interface ViewProps<Content> {
  file: PreviewFile
  content: Content
  /** Another number for each time that the file was loaded. */
  version: number
  place: PreviewPlace
  /** For content that turns out to be damaged: a word on what is wrong takes the view's place. */
  onFail: (error: string) => void
}

/** One kind of file and all that is particular about looking at it. */
export interface PreviewKind<Content = unknown> {
  takes: (file: PreviewFile) => boolean
  load: (file: PreviewFile) => Promise<Loaded<Content>>
  /** In bytes: what is larger can only be opened elsewhere. */
  limit: number
  /** Loaded on demand. */
  View?: ComponentType<ViewProps<Content>>
  /** The content is a text that the editor can show. */
  hasSource?: boolean
  /** What is said when the content can't be shown; a text of its own for some. */
  failure?: "filePreview.pdf.loadFailed" | "filePreview.sheet.loadFailed" | "filePreview.image.loadFailed"
}

/** The list holds kinds with contents of all sorts. Each gets back only what it has loaded itself. */
export const previewKind = <Content>(kind: PreviewKind<Content>) => kind as PreviewKind
