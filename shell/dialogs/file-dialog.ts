import { mkdir } from "node:fs/promises"
import { basename, join } from "node:path"
import type {
  FileDialogAction,
  FileDialogContent,
  FileDialogUpdate,
} from "../page/dialogs/dialog-messages.ts"
import { folderContent } from "./folder-content.ts"
import { absolutePath, kindOf } from "./paths.ts"
import { resolveChoice } from "./resolve-choice.ts"
import { showDialog } from "./show-dialog.ts"
import { dialogTexts } from "./translations.ts"

export type FileDialogOptions = Omit<FileDialogContent, "language" | "texts" | "start"> & {
  /** The folder that is shown first. */
  folder: string
}

/** Returns the chosen paths, or an empty list if the user cancels. */
export async function showFileDialog(options: FileDialogOptions): Promise<string[]> {
  const texts = dialogTexts()
  let { folder } = options

  const fill = (text: string, name: string) => text.replace("{{name}}", () => name)
  const problem = (text: string, name: string): FileDialogUpdate => ({
    kind: "problem",
    text: fill(text, name),
  })
  const enter = async (path: string, selected?: string): Promise<FileDialogUpdate> => {
    try {
      const entries = await folderContent(path, texts.language)
      folder = path
      return { kind: "folder", path, entries, selected }
    } catch {
      return problem(kindOf(path) ? texts.unreadable : texts.missing, path)
    }
  }
  const create = async (name: string): Promise<FileDialogUpdate> => {
    try {
      if (name !== basename(name)) throw new Error("It would be created elsewhere.")
      await mkdir(join(folder, name))
    } catch {
      return problem(texts.notCreated, name)
    }
    return enter(folder, name)
  }
  const answerTo = async (action: FileDialogAction): Promise<string[] | FileDialogUpdate> => {
    if (action.kind === "cancel") return []
    if (action.kind === "go") return enter(absolutePath(action.path, folder))
    if (action.kind === "create") return create(action.name)
    const choice = resolveChoice(options.mode, folder, action)
    if ("enter" in choice) return enter(choice.enter)
    if ("missing" in choice) return problem(texts.missing, choice.missing)
    if ("existing" in choice) {
      const path = choice.existing
      return { kind: "replace", path, text: fill(texts.exists, basename(path)) }
    }
    return choice.paths
  }

  const entered = await enter(folder, options.fileName)
  const start: FileDialogUpdate[] =
    entered.kind === "folder" ? [entered] : [{ kind: "folder", path: folder, entries: [] }, entered]
  const content: FileDialogContent = { ...options, language: texts.language, texts, start }
  const window = { title: options.title, width: 760, height: 560 }
  return showDialog({ name: "files", content, window }, [], async (action: FileDialogAction, dialog) => {
    const response = await answerTo(action)
    if (Array.isArray(response)) return response
    dialog.send(response)
    return undefined
  })
}
