/** What the main process and the page send each other about dialogs. */

import type { FileFilter, MessageBoxOptions } from "../../../common/host/dialog.ts"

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
  texts: Record<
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
  /** The first folder and, if it can't be read, the reason. */
  start: FileDialogUpdate[]
}

export interface FolderEntry {
  name: string
  isFolder: boolean
  /** Bytes. */
  size: number
  /** Milliseconds since 1970. */
  modified: number
}

/** Sent by the main process, since the page has no access to the disk. */
export type FileDialogUpdate =
  | { kind: "folder"; path: string; entries: FolderEntry[]; selected?: string }
  | { kind: "problem"; text: string }
  /** The file to be saved exists already. */
  | { kind: "replace"; text: string; path: string }

/**
 * The user's actions. A path may be relative, and may begin with "~". `folder` is the text in the field for the
 * folder's path, which can be typed. If `paths` is empty, it is what the user has chosen.
 */
export type FileDialogAction =
  | { kind: "go"; path: string }
  | { kind: "create"; name: string }
  | { kind: "choose"; folder: string; paths: string[]; extensions: string[]; replace?: boolean }
  | { kind: "cancel" }
