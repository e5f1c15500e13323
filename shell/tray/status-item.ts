import { BusObject } from "./bus-object.ts"
import type { Pixmap } from "./pixmap.ts"
import type { TrayIcon } from "./tray-icon.ts"
import { menuPath } from "./tray-menu.ts"

export const statusItemPath = "/StatusNotifierItem"

/** The icon as an object of the interface that the desktop's tray expects. */
export class StatusItem extends BusObject {
  readonly #tray: TrayIcon
  readonly Category = "ApplicationStatus"
  readonly Id = "tessro"
  readonly Title = "Tessro"
  readonly Status = "Active"
  readonly WindowId = 0
  readonly IconName = ""
  readonly IconPixmap: Pixmap[]
  readonly ItemIsMenu = false
  readonly Menu = menuPath

  constructor(tray: TrayIcon, icon: Pixmap) {
    super("org.kde.StatusNotifierItem")
    this.#tray = tray
    this.IconPixmap = [icon]
  }

  get ToolTip() {
    return ["", [], this.#tray.toolTip, ""]
  }

  Activate(): void {
    this.#tray.activate()
  }

  /** The tray shows the menu itself, and Tessro has no actions for the other buttons and the wheel. */
  ContextMenu(): void {}
  SecondaryActivate(): void {}
  Scroll(): void {}

  NewToolTip(): void {}
}

const read = (signature: string) => ({ signature, access: "read" as const })

StatusItem.configureMembers({
  properties: {
    Category: read("s"),
    Id: read("s"),
    Title: read("s"),
    Status: read("s"),
    WindowId: read("i"),
    IconName: read("s"),
    IconPixmap: read("a(iiay)"),
    ToolTip: read("(sa(iiay)ss)"),
    ItemIsMenu: read("b"),
    Menu: read("o"),
  },
  methods: {
    Activate: { inSignature: "ii" },
    ContextMenu: { inSignature: "ii" },
    SecondaryActivate: { inSignature: "ii" },
    Scroll: { inSignature: "is" },
  },
  signals: { NewToolTip: {} },
})
