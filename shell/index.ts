/**
 * The desktop shell as the application sees it, imported as `#shell`. What is not built is not exported, so that
 * a caller fails to compile. In a plain Node process this may be imported too: nothing starts before
 * `app.whenReady`.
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
