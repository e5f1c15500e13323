/*
 * Turns a tree of entries into nested elements, calling itself for each submenu. A click on an
 * entry without a submenu passes its `path` to `choose`.
 */
import type { CreateElement } from "../element.ts"
import type { MenuEntry } from "./menu-messages.ts"

/** Draws the menu bar or a menu. A submenu follows its entry's button, and is hidden until that is expanded. */
export function drawList(
  create: CreateElement,
  entries: MenuEntry[],
  choose: (path: number[]) => void,
  role = "menu",
): HTMLElement {
  const drawn = entries.map(entry => {
    if (entry === "separator") return create("hr")
    const { label, keys, enabled, checked, submenu, path } = entry
    const button = create(
      "button",
      {
        role: checked === undefined ? "menuitem" : "menuitemcheckbox",
        ariaChecked: checked === undefined ? undefined : String(checked),
        ariaExpanded: submenu && "false",
        ariaHasPopup: submenu && "menu",
        disabled: !enabled,
        tabIndex: -1,
        on: { click: () => !submenu && choose(path) },
      },
      create("span", {}, label),
      keys && create("kbd", {}, keys),
    )
    // `submenuOf` and `parentOf` rely on these two being adjacent siblings. The nested call leaves
    // out `role`, so an inner list is a "menu" even inside a menu bar.
    return create("div", { className: "entry" }, button, submenu && drawList(create, submenu, choose))
  })
  return create("div", { role, className: role }, ...drawn)
}
