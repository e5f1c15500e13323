import { create } from "zustand"

/**
 * What the user wants open or folded, by id. Without a wish, things fold by themselves. Rows leave the page when they
 * are scrolled away, so it can't live in them.
 */
export const openWishes = create<Record<string, boolean>>()(() => ({}))

export function useOpenWish(id: string) {
  const wish = openWishes(wishes => wishes[id])
  return [wish, (open: boolean) => openWishes.setState({ [id]: open })] as const
}
