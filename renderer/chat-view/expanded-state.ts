import { create } from "zustand"

/**
 * What the user has opened (true) or folded (false) in transcripts, such as the steps of a reply, by id, until the page
 * is reloaded. Everything else opens and folds automatically. Rows unmount when they are scrolled out of view, so this
 * can't be their own state.
 */
export const expandedOverrides = create<Record<string, boolean>>()(() => ({}))

export function useExpandedOverride(id: string) {
  const override = expandedOverrides(overrides => overrides[id])
  return [override, (open: boolean) => expandedOverrides.setState({ [id]: open })] as const
}
