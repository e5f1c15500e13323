import { app } from "../app/app.ts"
import type { MenuRole } from "../types.ts"
import type { ShellWindow } from "../window/application-windows.ts"

interface Role {
  /** The keys for an entry that sets none itself. */
  accelerator?: string
  run(window: ShellWindow): void
}

const edit = (command: string, accelerator?: string): Role => ({
  accelerator,
  run: window => window.webContents.edit(command),
})

/** The actions of the standard entries. Roles that are missing here exist only on macOS, or just name a menu. */
export const roles: Partial<Record<MenuRole, Role>> = {
  quit: { accelerator: "Ctrl+Q", run: () => app.quit() },
  close: { accelerator: "Ctrl+W", run: window => window.close() },
  minimize: { accelerator: "Ctrl+M", run: window => window.minimize() },
  zoom: { run: window => (window.isMaximized() ? window.unmaximize() : window.maximize()) },
  togglefullscreen: { accelerator: "F11", run: window => window.toggleFullScreen() },

  undo: edit("undo", "Ctrl+Z"),
  redo: edit("redo", "Ctrl+Shift+Z"),
  cut: edit("cut", "Ctrl+X"),
  copy: edit("copy", "Ctrl+C"),
  paste: edit("paste", "Ctrl+V"),
  pasteAndMatchStyle: edit("pasteAndMatchStyle", "Ctrl+Shift+V"),
  delete: edit("delete"),
  selectAll: edit("selectAll", "Ctrl+A"),

  reload: { accelerator: "Ctrl+R", run: ({ webContents }) => webContents.reload({ ignoreCache: false }) },
  forceReload: {
    accelerator: "Ctrl+Shift+R",
    run: ({ webContents }) => webContents.reload({ ignoreCache: true }),
  },
  toggleDevTools: { accelerator: "Ctrl+Shift+I", run: ({ webContents }) => webContents.toggleDevTools() },
  resetZoom: { accelerator: "Ctrl+0", run: ({ webContents }) => webContents.setZoomLevel(0) },
  zoomIn: {
    accelerator: "Ctrl+Plus",
    run: ({ webContents }) => webContents.setZoomLevel(webContents.getZoomLevel() + 1),
  },
  zoomOut: {
    accelerator: "Ctrl+-",
    run: ({ webContents }) => webContents.setZoomLevel(webContents.getZoomLevel() - 1),
  },
}
