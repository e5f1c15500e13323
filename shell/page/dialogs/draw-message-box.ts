import type { DrawOverlay } from "../overlay-surface.ts"
import type { MessageBoxAnswer, MessageBoxContent } from "./dialog-messages.ts"
import { drawIcon } from "./icons.ts"
import styles from "./message-box.css?raw"
import { styleDialog } from "./style-dialog.ts"

export const drawMessageBox: DrawOverlay = ({ document, close }, content: MessageBoxContent) => {
  const { type, title, message, detail, buttons, defaultId, cancelId, checkboxLabel } = content
  const answer = (response: number) =>
    close({ response, checkboxChecked: checkbox.checked } satisfies MessageBoxAnswer)
  const create = styleDialog(document, content.language, styles, () => answer(cancelId))

  const checkbox = create("input", { type: "checkbox", checked: content.checkboxChecked })
  const choices = buttons.map((label, index) =>
    create(
      "button",
      { type: "button", className: index === defaultId ? "primary" : "", on: { click: () => answer(index) } },
      label,
    ),
  )
  document.body.append(
    create(
      "form",
      { role: "alertdialog", ariaModal: "true", ariaLabel: title || message },
      create(
        "main",
        {},
        type !== "none" && drawIcon(document, type),
        create(
          "div",
          {},
          create("h1", {}, message),
          detail && create("p", {}, detail),
          checkboxLabel && create("label", {}, checkbox, checkboxLabel),
        ),
      ),
      create("footer", {}, ...choices),
    ),
  )
  const first = choices[defaultId] ?? choices[0]
  first?.focus()
  return undefined
}
