import { dirname } from "node:path"
import type { FileDialogMode, FileDialogWish } from "../page/dialogs/contents.ts"
import { absolutePath, kindOf, withExtension } from "./paths.ts"

export type Choice =
  | { paths: string[] }
  /** It is a folder where files are wanted: the user wants to see what it holds. */
  | { enter: string }
  | { missing: string }
  | { existing: string }

type Chosen = Extract<FileDialogWish, { kind: "choose" }>

/** What the user's choice comes to, in the folder that is shown. */
export function judgeChoice(mode: FileDialogMode, shownFolder: string, chosen: Chosen): Choice {
  const folder = absolutePath(chosen.folder, shownFolder)
  const paths = chosen.paths.length ? chosen.paths.map(path => absolutePath(path, folder)) : [folder]
  if (mode === "save") return judgeNewFile(withExtension(paths[0]!, chosen.extensions), chosen.replace)
  const missing = paths.find(path => !kindOf(path))
  if (missing) return { missing }
  const wanted = paths.filter(path => kindOf(path) === (mode === "folders" ? "folder" : "file"))
  return wanted.length ? { paths: wanted } : { enter: paths[0]! }
}

function judgeNewFile(file: string, replace = false): Choice {
  const found = kindOf(file)
  if (found === "folder") return { enter: file }
  if (kindOf(dirname(file)) !== "folder") return { missing: dirname(file) }
  return found && !replace ? { existing: file } : { paths: [file] }
}
