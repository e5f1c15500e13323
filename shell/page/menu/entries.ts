/** A menu as the page draws it. */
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
