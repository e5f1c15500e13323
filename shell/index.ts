/**
 * The desktop shell, which the application imports as `#shell`. Only what is implemented is exported, so that any other
 * use fails to compile. A plain Node process can import this as well: the import alone starts nothing.
 */
export { app } from "./app/app.ts"
export { ipcMain } from "./bridge/ipc-main.ts"
export { safeStorage } from "./credentials/safe-storage.ts"
export { shell } from "./desktop/index.ts"
export { dialog } from "./dialogs/index.ts"
export { nativeImage } from "./image/native-image.ts"
export { Menu } from "./menu/menu.ts"
export { net } from "./net/net.ts"
export { session } from "./session/session.ts"
export { Tray } from "./tray/tray.ts"
export { autoUpdater } from "./updater/index.ts"
export { utilityProcess } from "./utility-process/index.ts"
export { BrowserWindow } from "./window/browser-window.ts"
