import { homedir } from "node:os"
import type { FileFilter } from "../../common/host/dialog.ts"
import { notify } from "../desktop/notify.ts"
import type { Dialog } from "../types.ts"
import { type FileDialogOptions, showFileDialog } from "./file-dialog.ts"
import { showMessageBox } from "./message-box.ts"
import { hasResponsiveDrive } from "./network-drives.ts"
import { startingPoint } from "./paths.ts"
import { dialogTexts } from "./translations.ts"

const allFiles = (): FileFilter => ({ name: dialogTexts().allFiles, extensions: ["*"] })

let lastFolder = homedir()

async function choose(
  defaultPath: string | undefined,
  options: Omit<FileDialogOptions, "folder" | "fileName">,
): Promise<string[]> {
  if (!(await hasResponsiveDrive(lastFolder))) lastFolder = homedir()
  const { folder, name } = startingPoint(defaultPath ?? "", lastFolder)
  const dialogOptions = { ...options, folder, fileName: name }
  // Loaded on first use, since it imports the packages for the session bus.
  const { showDesktopDialog } = await import("./desktop-dialog.ts")
  const paths = (await showDesktopDialog(dialogOptions)) ?? (await showFileDialog(dialogOptions))
  if (paths[0]) lastFolder = startingPoint(paths[0], lastFolder).folder
  return paths
}

export const dialog: Dialog = {
  showMessageBox,
  showErrorBox: notify,

  async showOpenDialog({ title, buttonLabel, defaultPath, filters = [], properties = [] }) {
    const texts = dialogTexts()
    const ofFolders = properties.includes("openDirectory")
    const filePaths = await choose(defaultPath, {
      title: title || (ofFolders ? texts.openFolder : texts.openFile),
      buttonLabel: buttonLabel || texts.open,
      mode: ofFolders ? "folders" : "files",
      several: properties.includes("multiSelections"),
      canCreateFolder: properties.includes("createDirectory"),
      filters: filters.length ? filters : [allFiles()],
    })
    return { canceled: !filePaths.length, filePaths }
  },

  async showSaveDialog({ title, defaultPath, filters = [] }) {
    const texts = dialogTexts()
    const [filePath = ""] = await choose(defaultPath, {
      title: title || texts.saveAs,
      buttonLabel: texts.save,
      mode: "save",
      several: false,
      canCreateFolder: true,
      filters: filters.length ? filters : [allFiles()],
    })
    return { canceled: !filePath, filePath }
  },
}
