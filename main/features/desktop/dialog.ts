import { dialog } from "#shell"
import type { HostService } from "../../../common/host-api.ts"

export function createDialogHostService(): HostService<"dialog"> {
  return {
    open: options => dialog.showOpenDialog(options ?? {}),
    message: options => dialog.showMessageBox(options),
  }
}
