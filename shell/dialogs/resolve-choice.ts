import { dirname } from "node:path"
import type { FileDialogAction, FileDialogMode } from "../page/dialogs/dialog-messages.ts"
import { absolutePath, kindOf, withExtension } from "./paths.ts"

type Choice =
  | { paths: string[] }
  /** The user has chosen a folder where a file is wanted, so the dialog enters it. */
  | { enter: string }
  | { missing: string }
  | { existing: string }

type Chosen = Extract<FileDialogAction, { kind: "choose" }>

/** Decides what the user's choice leads to. Relative paths are in the folder that is shown. */
export function resolveChoice(mode: FileDialogMode, shownFolder: string, chosen: Chosen): Choice {
  const folder = absolutePath(chosen.folder, shownFolder)
  const paths = chosen.paths.length ? chosen.paths.map(path => absolutePath(path, folder)) : [folder]
  if (mode === "save") return resolveNewFile(withExtension(paths[0]!, chosen.extensions), chosen.replace)
  const missing = paths.find(path => !kindOf(path))
  if (missing) return { missing }
  const wanted = paths.filter(path => kindOf(path) === (mode === "folders" ? "folder" : "file"))
  return wanted.length ? { paths: wanted } : { enter: paths[0]! }
}

function resolveNewFile(file: string, replace = false): Choice {
  const found = kindOf(file)
  if (found === "folder") return { enter: file }
  if (kindOf(dirname(file)) !== "folder") return { missing: dirname(file) }
  return found && !replace ? { existing: file } : { paths: [file] }
}
