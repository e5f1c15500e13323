import { create } from "zustand"

/**
 * What the user has opened (true) or folded (false), by id, until the page is reloaded. Things without an entry open
 * and fold automatically. Rows unmount when they are scrolled out of view, so this can't be their own state.
 */
export const expandedOverrides = create<Record<string, boolean>>()(() => ({}))

export function useExpandedOverride(id: string) {
  const wish = expandedOverrides(wishes => wishes[id])
  return [wish, (open: boolean) => expandedOverrides.setState({ [id]: open })] as const
}
