import type { FileFilter } from "../../common/host/dialog.ts"
import { notify } from "../desktop/notify.ts"
import type { Dialog } from "../types.ts"
import { type FileDialogOptions, showFileDialog } from "./file-dialog.ts"
import { showMessageBox } from "./message-box.ts"
import { dialogWords } from "./words.ts"

const allFiles = (): FileFilter => ({ name: dialogWords().allFiles, extensions: ["*"] })

async function choose(options: FileDialogOptions): Promise<string[]> {
  // Not before it is wanted: it brings the packages for the session bus.
  const { showDesktopDialog } = await import("./desktop-dialog.ts")
  return (await showDesktopDialog(options)) ?? showFileDialog(options)
}

export const dialog: Dialog = {
  showMessageBox,
  showErrorBox: notify,

  async showOpenDialog({ title, buttonLabel, defaultPath, filters = [], properties = [] }) {
    const words = dialogWords()
    const ofFolders = properties.includes("openDirectory")
    const filePaths = await choose({
      title: title || (ofFolders ? words.openFolder : words.openFile),
      buttonLabel: buttonLabel || words.open,
      defaultPath,
      mode: ofFolders ? "folders" : "files",
      several: properties.includes("multiSelections"),
      canCreateFolder: properties.includes("createDirectory"),
      filters: filters.length ? filters : [allFiles()],
    })
    return { canceled: !filePaths.length, filePaths }
  },

  async showSaveDialog({ title, defaultPath, filters = [] }) {
    const words = dialogWords()
    const [filePath = ""] = await choose({
      title: title || words.saveAs,
      buttonLabel: words.save,
      defaultPath,
      mode: "save",
      several: false,
      canCreateFolder: true,
      filters: filters.length ? filters : [allFiles()],
    })
    return { canceled: !filePath, filePath }
  },
}
