/** `quiet` reloads without disturbing what is shown. */
export type HistoryLoader = (quiet: boolean) => unknown

/** Whoever shows the current session loads it. A page is in the list while it is mounted. */
export const historyLoaders = new Set<HistoryLoader>()

export async function loadHistory(quiet = false): Promise<void> {
  await Promise.all([...historyLoaders].map(load => load(quiet)))
}
