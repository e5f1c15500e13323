import { drawFileDialog } from "./dialogs/draw-file-dialog.ts"
import { drawMessageBox } from "./dialogs/draw-message-box.ts"
import { drawMenu } from "./menu/draw-menu.ts"
import type { DrawOverlay } from "./overlay-surface.ts"

/** What the shell draws above the page, by name. */
export const overlays: Record<string, DrawOverlay> = {
  files: drawFileDialog,
  menu: drawMenu,
  "message-box": drawMessageBox,
}
