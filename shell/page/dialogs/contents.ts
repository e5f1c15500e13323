import type { FileFilter, MessageBoxOptions } from "../../../common/host/dialog.ts"

/** What the dialogs show, and what they answer. */

export interface MessageBoxContent extends Required<Omit<MessageBoxOptions, "noLink">> {
  language: string
}

export interface MessageBoxAnswer {
  response: number
  checkboxChecked: boolean
}

export type FileDialogMode = "files" | "folders" | "save"

export interface FileDialogContent {
  language: string
  words: Record<
    | "cancel"
    | "name"
    | "folder"
    | "up"
    | "home"
    | "newFolder"
    | "folderName"
    | "create"
    | "hiddenFiles"
    | "empty"
    | "noFolders"
    | "replace",
    string
  >
  title: string
  buttonLabel: string
  mode: FileDialogMode
  several: boolean
  canCreateFolder: boolean
  filters: FileFilter[]
  /** The proposed name of a file to save. */
  fileName: string
  start: FileDialogNews[]
}

export interface FolderEntry {
  name: string
  isFolder: boolean
  size: number
  modified: number
}

/** From the main process, which alone sees the disk. */
export type FileDialogNews =
  | { kind: "folder"; path: string; entries: FolderEntry[]; selected?: string }
  | { kind: "problem"; text: string }
  /** The file to be saved exists. */
  | { kind: "replace"; text: string; path: string }

/**
 * What the user wants. A path may be relative, and may begin with "~". In `folder` stands what the user sees or has
 * typed as the folder's path; that alone is chosen without `paths`.
 */
export type FileDialogWish =
  | { kind: "go"; path: string }
  | { kind: "create"; name: string }
  | { kind: "choose"; folder: string; paths: string[]; extensions: string[]; replace?: boolean }
  | { kind: "cancel" }
