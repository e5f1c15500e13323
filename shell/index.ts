/**
 * The desktop shell as the application sees it, imported as `#shell`. What is not built is not exported, so that
 * a caller fails to compile. In a plain Node process this may be imported too: nothing starts before
 * `app.whenReady`.
 */
export { app } from "./app/app.ts"
export { ipcMain } from "./bridge/ipc-main.ts"
export { utilityProcess } from "./utility-process/index.ts"
export { BrowserWindow } from "./window/browser-window.ts"
