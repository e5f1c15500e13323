/*
 * Turns a menu into values for D-Bus. `numberItems` builds a tree with ids, from which `layoutOf`
 * makes nested layouts and `allItems` a flat list. `propertiesOf` describes a single entry, also
 * within a layout.
 */
import { Variant } from "@jellybrick/dbus-next"
import type { MenuItemOptions } from "../types.ts"

export type Properties = Record<string, Variant>
export type Layout = [id: number, properties: Properties, children: Variant<Layout>[]]

interface NumberedItem {
  id: number
  item: MenuItemOptions
  children: NumberedItem[]
}

/** Gives each entry of a menu an id. The menu itself has 0. */
export function numberItems(items: MenuItemOptions[]): NumberedItem {
  let last = 0
  // Takes the id before it visits the submenu, so parents precede children: for A, B with a
  // submenu of C, and D, the ids are 1, 2, 3 and 4.
  const number = (item: MenuItemOptions): NumberedItem => ({
    id: last++,
    item,
    children: (item.submenu ?? []).map(number),
  })
  return number({ submenu: items })
}

export function allItems(top: NumberedItem): NumberedItem[] {
  return [top, ...top.children.flatMap(allItems)]
}

/** Includes submenus down to the given depth, or all of them for -1. */
export function layoutOf({ id, item, children }: NumberedItem, depth = -1): Layout {
  // Starting from -1, the depth only moves away from 0, so no level is cut off. With 1, the direct
  // children appear, but with empty lists.
  const shown = depth === 0 ? [] : children
  return [id, propertiesOf(item), shown.map(child => new Variant("(ia{sv}av)", layoutOf(child, depth - 1)))]
}

export function propertiesOf({ type, label, enabled, checked, submenu }: MenuItemOptions): Properties {
  if (type === "separator") return { type: new Variant("s", "separator") }
  const properties: Properties = {
    // A single underscore would mark the access key.
    label: new Variant("s", (label ?? "").replaceAll("_", "__")),
    enabled: new Variant("b", enabled !== false),
  }
  if (submenu) properties["children-display"] = new Variant("s", "submenu")
  if (type === "checkbox" || type === "radio") {
    properties["toggle-type"] = new Variant("s", type === "radio" ? "radio" : "checkmark")
    properties["toggle-state"] = new Variant("i", checked ? 1 : 0)
  }
  return properties
}
