/*
 * Answers the desktop's calls about the tray icon's menu. Each lookup numbers the entries of the
 * tray's current menu anew, so no copy is kept here. After the menu has been replaced, `changed`
 * must be called: it raises the revision and signals the desktop, which can then fetch the layout
 * again. Clicks come back as events with an entry's id and run its `click`.
 */
import { DBusError, Variant } from "@jellybrick/dbus-next"
import { BusObject } from "./bus-object.ts"
import { allItems, type Layout, layoutOf, numberItems, type Properties, propertiesOf } from "./menu-layout.ts"
import type { TrayIcon } from "./tray-icon.ts"

export const menuPath = "/MenuBar"

/** The icon's menu as an object on the session bus. The desktop's tray draws it. */
export class TrayMenu extends BusObject {
  readonly #tray: TrayIcon
  readonly Version = 3
  readonly Status = "normal"
  readonly TextDirection = "ltr"
  readonly IconThemePath: string[] = []
  #revision = 1

  constructor(tray: TrayIcon) {
    super("com.canonical.dbusmenu")
    this.#tray = tray
  }

  changed(): void {
    this.#revision++
    // Comes after the increment, since the signal carries the new revision.
    this.LayoutUpdated()
  }

  GetLayout(parent: number, depth: number, _properties: string[]): [number, Layout] {
    return [this.#revision, layoutOf(this.#find(parent), depth)]
  }

  GetGroupProperties(ids: number[], _properties: string[]): [number, Properties][] {
    // An empty list of ids selects all entries, including the menu itself with id 0.
    return this.#items()
      .filter(({ id }) => !ids.length || ids.includes(id))
      .map(({ id, item }) => [id, propertiesOf(item)])
  }

  GetProperty(id: number, name: string): Variant {
    // The reply needs a variant even for a property that the entry lacks, such as `toggle-type` on
    // a plain one.
    return propertiesOf(this.#find(id).item)[name] ?? new Variant("s", "")
  }

  Event(id: number, event: string): void {
    const { item } = this.#find(id)
    if (event === "clicked" && item.enabled !== false) item.click?.()
  }

  EventGroup(events: [id: number, event: string][]): number[] {
    // Each event arrives with four values, of which only the first two matter here.
    for (const [id, event] of events) this.Event(id, event)
    return []
  }

  /** Always false: `LayoutUpdated` has already announced each change. */
  AboutToShow(): boolean {
    return false
  }

  AboutToShowGroup(): [number[], number[]] {
    return [[], []]
  }

  LayoutUpdated(): [number, number] {
    // The package sends the returned values as the signal's arguments. 0 is the id of the menu
    // itself, so the whole layout counts as changed.
    return [this.#revision, 0]
  }

  #items = () => allItems(numberItems(this.#tray.menu.items))

  #find(id: number) {
    const found = this.#items().find(item => item.id === id)
    if (!found) throw new DBusError("com.canonical.dbusmenu.Error", `The menu has no entry ${id}.`)
    return found
  }
}

TrayMenu.configureMembers({
  properties: {
    Version: { signature: "u", access: "read" },
    Status: { signature: "s", access: "read" },
    TextDirection: { signature: "s", access: "read" },
    IconThemePath: { signature: "as", access: "read" },
  },
  methods: {
    GetLayout: { inSignature: "iias", outSignature: "u(ia{sv}av)" },
    GetGroupProperties: { inSignature: "aias", outSignature: "a(ia{sv})" },
    GetProperty: { inSignature: "is", outSignature: "v" },
    Event: { inSignature: "isvu" },
    EventGroup: { inSignature: "a(isvu)", outSignature: "ai" },
    AboutToShow: { inSignature: "i", outSignature: "b" },
    AboutToShowGroup: { inSignature: "ai", outSignature: "aiai" },
  },
  signals: { LayoutUpdated: { signature: "ui" } },
})
