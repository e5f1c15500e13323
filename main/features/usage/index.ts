import { ipcMain } from "#shell"
import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import type { Feature } from "../../feature.ts"

const history = () => import("./token-history.ts")

/** What the models have used, according to the chats' transcripts. For extensions. No page uses it. */
export const usage: Feature = {
  name: "usage",
  host() {
    // For older callers. Newer ones use `host:invoke`, like the action below.
    ipcMain.handle("usage:recentTokenHistory", async (_event, limit: unknown) =>
      (await history()).legacyTokenHistory(limit),
    )
    return {
      usage: lazyActions(["recentTokenHistory"], async () => (await history()).createUsageHostService()),
    }
  },
}
