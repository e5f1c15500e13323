/** The menu bar, or a menu at a place of the page. */
export interface MenuContent {
  entries: MenuEntry[]
  at?: { x: number; y: number }
}

export interface MenuAnswer {
  /** The place of the entry; none when the user turned away. */
  chosen?: number[]
}

/** An entry as the page draws it. */
export type MenuEntry =
  | "separator"
  | {
      /** Its place among the others, from the top. */
      path: number[]
      label: string
      keys?: string
      enabled: boolean
      checked?: boolean
      submenu?: MenuEntry[]
    }
