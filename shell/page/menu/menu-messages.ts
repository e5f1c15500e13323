/** The menu bar, or a menu at a position in the page. */
export interface MenuContent {
  entries: MenuEntry[]
  at?: { x: number; y: number }
}

export interface MenuAnswer {
  /** The `path` of the chosen entry. Undefined if the menu was closed without a choice. */
  chosen?: number[]
}

/** An entry as the page draws it. */
export type MenuEntry =
  | "separator"
  | {
      /** The entry's index on each level, from the top. */
      path: number[]
      label: string
      keys?: string
      enabled: boolean
      checked?: boolean
      submenu?: MenuEntry[]
    }
