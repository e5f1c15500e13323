import type { MenuClass, Menu as MenuShape } from "../types.ts"
import type { BrowserWindow } from "../window/browser-window.ts"
import { unusedKeys } from "../window/unused-keys.ts"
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

unusedKeys.on("press", (input, window) => {
  if (!applicationMenu) return
  const { items } = applicationMenu
  const item = findByKeys(items, input)
  if (item) runItem(item, window)
  else if (input.key === "Alt" || (input.key === "F10" && !input.control && !input.alt))
    showMenuBar(items, window)
})

function showMenuBar(items: MenuShape["items"], window: BrowserWindow): void {
  const bar = window.overlays.open("menu", drawableEntries(items), {
    onMessage({ chosen }: { chosen?: number[] }) {
      bar.close()
      const item = chosen && itemAt(items, chosen)
      if (item) runItem(item, window)
    },
    onGone() {},
  })
}
