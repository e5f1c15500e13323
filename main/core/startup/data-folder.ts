import { accessSync, constants, mkdirSync, mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { app, dialog } from "#shell"
import { messageOf } from "../text-of.ts"

/** Whether the folder for settings, logs and the window's own files can be used. If not, shows an error and quits. */
export async function checkDataFolder(): Promise<boolean> {
  const folder = app.getPath("userData")
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    accessSync(folder, constants.W_OK)
    return true
  } catch (error) {
    await quitWithError(folder, messageOf(error))
    return false
  }
}

async function quitWithError(folder: string, reason: string): Promise<void> {
  const message = `Tessro can't write to its folder ${folder}`
  console.error(`${message}: ${reason}`)
  process.exitCode = 1
  try {
    // The message is a window, too, and needs a folder for its files.
    const temporaryFolder = mkdtempSync(join(tmpdir(), "tessro-"))
    process.on("exit", () => rmSync(temporaryFolder, { recursive: true, force: true, maxRetries: 5 }))
    app.setPath("userData", temporaryFolder)
    const detail = `${reason}\n\nCheck what stands in that place and your right to write there, then start Tessro again.`
    await dialog.showMessageBox({ type: "error", title: "Tessro", message, detail, buttons: ["Quit"] })
  } catch (error) {
    console.error("The message could not be shown:", messageOf(error))
    await dialog.showErrorBox(message, reason)
  }
  app.quit()
}
