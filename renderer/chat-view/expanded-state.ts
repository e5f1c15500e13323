import { create } from "zustand"

/**
 * What the user has opened (true) or folded (false), by id, until the page is reloaded. Things without an entry open
 * and fold automatically. Rows unmount when they are scrolled out of view, so this can't be their own state.
 */
export const openWishes = create<Record<string, boolean>>()(() => ({}))

export function useOpenWish(id: string) {
  const wish = openWishes(wishes => wishes[id])
  return [wish, (open: boolean) => openWishes.setState({ [id]: open })] as const
}
