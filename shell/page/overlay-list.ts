import { drawFileDialog } from "./dialogs/draw-file-dialog.ts"
import { drawMessageBox } from "./dialogs/draw-message-box.ts"
import { drawMenu } from "./menu/draw-menu.ts"
import type { DrawOverlay } from "./overlay-surface.ts"

/** The functions that draw overlays, by name. */
export const drawFunctions: Record<string, DrawOverlay> = {
  files: drawFileDialog,
  menu: drawMenu,
  "message-box": drawMessageBox,
}
