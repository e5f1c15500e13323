import { menuLabels } from "../../common/menu-labels.ts"
import type { ContextMenuCall } from "../page/messages.ts"
import type { MenuItemOptions } from "../types.ts"
import { menuLanguage } from "./menu-language.ts"

export function contextMenuItems({ isEditable, hasSelection }: ContextMenuCall): MenuItemOptions[] {
  const labels = menuLabels[menuLanguage()].edit
  const copy: MenuItemOptions = { role: "copy", label: labels.copy, enabled: hasSelection }
  if (!isEditable) return [copy]
  return [
    { role: "cut", label: labels.cut, enabled: hasSelection },
    copy,
    { role: "paste", label: labels.paste },
    { type: "separator" },
    { role: "selectAll", label: labels.selectAll },
  ]
}
