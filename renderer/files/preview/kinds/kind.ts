import type { ComponentType } from "react"
import type { PreviewFile } from "../../preview-file.ts"
import type { Loaded } from "../read-file.ts"

/** Where a file is shown: in the panel's Preview tab, in its Workspace tab, or in a sheet over another page. */
export type PreviewPlace = "preview" | "workspace" | "sheet"

export interface ViewProps<Content> {
  file: PreviewFile
  content: Content
  /** A new number for each load of the file. */
  version: number
  place: PreviewPlace
  /** To be called if the content turns out to be corrupt. An error message replaces the view. */
  onFail: (error: string) => void
}

/** Defines how one kind of file is loaded and shown. */
export interface PreviewKind<Content = unknown> {
  accepts: (file: PreviewFile) => boolean
  load: (file: PreviewFile) => Promise<Loaded<Content>>
  /** Bytes. A larger file can only be opened in another program. */
  limit: number
  /** The preview, whose code is loaded on demand. */
  View?: ComponentType<ViewProps<Content>>
  /** Set if one of the file's views is its text, in the editor. */
  hasSource?: boolean
  /** The error message for content that can't be shown, if this kind has its own. */
  failure?: "filePreview.pdf.loadFailed" | "filePreview.sheet.loadFailed" | "filePreview.image.loadFailed"
}

/**
 * Hides the type of a kind's content, so that all kinds fit into one list. This is safe, since each kind only gets the
 * content that it has loaded itself.
 */
export const previewKind = <Content>(kind: PreviewKind<Content>) => kind as PreviewKind
