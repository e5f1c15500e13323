import { basename, dirname } from "node:path"
import type { FileDialogMode, FileDialogWish } from "../page/dialogs/contents.ts"
import { absolutePath, kindOf, withExtension } from "./paths.ts"

export type Choice =
  | { paths: string[] }
  /** It is a folder where files are wanted: the user wants to see what it holds. */
  | { enter: string }
  | { missing: string }
  | { existing: string }

type Chosen = Extract<FileDialogWish, { kind: "choose" }>

/** What the user's choice comes to. Nothing chosen means the folder that is shown. */
export function judgeChoice(mode: FileDialogMode, folder: string, chosen: Chosen): Choice {
  const paths = chosen.paths.map(path => absolutePath(path, folder))
  const [first = folder] = paths
  if (mode === "save") return judgeNewFile(withExtension(first, chosen.extensions), chosen.replace)
  const missing = paths.find(path => !kindOf(path))
  if (missing) return { missing }
  if (mode === "folders") return { paths: paths.length ? paths : [folder] }
  const files = paths.filter(path => kindOf(path) === "file")
  return files.length ? { paths: files } : { enter: first }
}

function judgeNewFile(file: string, replace = false): Choice {
  const found = kindOf(file)
  if (found === "folder") return { enter: file }
  if (kindOf(dirname(file)) !== "folder") return { missing: dirname(file) }
  return found && !replace ? { existing: basename(file) } : { paths: [file] }
}
