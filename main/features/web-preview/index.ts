import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import { logger } from "../../core/logger.ts"
import { firstPaint } from "../../core/window/main-window.ts"
import type { Feature } from "../../feature.ts"

/** Shows an agent's HTML files beside the chat, in a sandbox. */
export const webPreview: Feature = {
  name: "web preview",
  host() {
    // Before the first paint there is nothing to click on, so nobody can open a file.
    const service = firstPaint
      .then(() => import("./start-preview.ts"))
      .then(({ startPreview }) => startPreview())
    service.catch(error => logger.error("HTML pages can't be previewed:", error))
    return { webBrowser: lazyActions(["navigate", "openExternal"], () => service) }
  },
}
