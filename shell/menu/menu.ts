import type { MenuAnswer, MenuContent } from "../page/menu/menu-messages.ts"
import type { MenuClass, MenuItemOptions, Menu as MenuShape } from "../types.ts"
import type { ShellWindow } from "../window/application-windows.ts"
import { unhandledInput } from "../window/unhandled-input.ts"
import { contextMenuItems } from "./context-menu-items.ts"
import { drawableEntries, findByKeys, itemAt, runItem } from "./menu-items.ts"
import { setMenuLanguage } from "./menu-language.ts"

let applicationMenu: MenuShape | null = null

export const Menu: MenuClass = {
  buildFromTemplate: items => ({ items }),
  getApplicationMenu: () => applicationMenu,

  setApplicationMenu(menu, language) {
    applicationMenu = menu
    if (language) setMenuLanguage(language)
  },
}

unhandledInput.on("press", (input, window) => {
  if (!applicationMenu) return
  const { items } = applicationMenu
  const item = findByKeys(items, input)
  if (item) runItem(item, window)
  else if (input.key === "Alt" || (input.key === "F10" && !input.control && !input.alt))
    showMenu(items, window)
})

unhandledInput.on("context-menu", (call, window) => showMenu(contextMenuItems(call), window, call))

/** Shows the menu bar, or a menu at the position `at`. */
function showMenu(items: MenuItemOptions[], window: ShellWindow, at?: MenuContent["at"]): void {
  const content: MenuContent = { entries: drawableEntries(items), at }
  const menu = window.overlays.open("menu", content, {
    onMessage({ chosen }: MenuAnswer) {
      menu.close()
      const item = chosen && itemAt(items, chosen)
      if (item) runItem(item, window)
    },
    onGone() {},
  })
}
