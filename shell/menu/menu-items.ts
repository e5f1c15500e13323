import type { MenuEntry } from "../page/menu/menu-messages.ts"
import type { KeyInput, MenuItemOptions } from "../types.ts"
import type { ShellWindow } from "../window/application-windows.ts"
import { isPressed, keysText } from "./accelerators.ts"
import { roles } from "./roles.ts"

const acceleratorOf = (item: MenuItemOptions) =>
  item.accelerator ?? (item.role && roles[item.role]?.accelerator)

function isItemEnabled(item: MenuItemOptions): boolean {
  return item.enabled !== false && Boolean(item.submenu ?? item.click ?? (item.role && roles[item.role]))
}

export function runItem(item: MenuItemOptions, window: ShellWindow): void {
  if (!isItemEnabled(item)) return
  if (item.click) item.click()
  else if (item.role) roles[item.role]?.run(window)
}

export function findByKeys(items: MenuItemOptions[], input: KeyInput): MenuItemOptions | undefined {
  return items
    .flatMap(item => [item, ...(item.submenu ?? [])])
    .find(item => isItemEnabled(item) && isPressed(acceleratorOf(item) ?? "", input))
}

/** Converts the items to what the page draws. `path` has an item's index on each level, from the top. */
export function drawableEntries(items: MenuItemOptions[], above: number[] = []): MenuEntry[] {
  return items.map((item, index) => {
    if (item.type === "separator") return "separator"
    const path = [...above, index]
    const accelerator = acceleratorOf(item)
    return {
      path,
      label: item.label ?? "",
      keys: accelerator && keysText(accelerator),
      enabled: isItemEnabled(item),
      checked: item.type === "checkbox" || item.type === "radio" ? item.checked === true : undefined,
      submenu: item.submenu && drawableEntries(item.submenu, path),
    }
  })
}

export function itemAt(items: MenuItemOptions[], [index, ...below]: number[]): MenuItemOptions | undefined {
  const item = items[index!]
  return below.length ? itemAt(item?.submenu ?? [], below) : item
}
