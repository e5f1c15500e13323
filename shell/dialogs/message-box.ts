import type { MessageBoxOptions } from "../../common/host/dialog.ts"
import type { MessageBoxAnswer, MessageBoxContent } from "../page/dialogs/dialog-messages.ts"
import type { Dialog } from "../types.ts"
import { showDialog } from "./show-dialog.ts"
import { dialogTexts } from "./translations.ts"

export const showMessageBox: Dialog["showMessageBox"] = options => {
  const { ok, language } = dialogTexts()
  const buttons = options.buttons?.length ? options.buttons : [ok]
  const cancelId = cancelButton(options, buttons)
  const content: MessageBoxContent = {
    language,
    type: options.type ?? "none",
    title: options.title ?? "",
    message: options.message,
    detail: options.detail ?? "",
    buttons,
    defaultId: options.defaultId ?? 0,
    cancelId,
    checkboxLabel: options.checkboxLabel ?? "",
    checkboxChecked: options.checkboxChecked ?? false,
  }
  const window = { title: content.title || "Tessro", width: 480, height: 280 }
  const canceled = { response: cancelId, checkboxChecked: content.checkboxChecked }
  return showDialog({ name: "message-box", content, window }, canceled, (answer: MessageBoxAnswer) => answer)
}

/** Returns the index of the button that Escape stands for. */
function cancelButton({ cancelId }: MessageBoxOptions, buttons: string[]): number {
  return (
    cancelId ??
    Math.max(
      0,
      buttons.findIndex(label => /^(cancel|no)$/i.test(label)),
    )
  )
}
