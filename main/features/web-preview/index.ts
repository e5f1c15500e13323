import { loadedOnUse } from "../../core/host-api/lazy-actions.ts"
import { logger } from "../../core/logger.ts"
import { firstPaint } from "../../core/window/main-window.ts"
import type { Feature } from "../../feature.ts"

/** Pages that an agent has written, shown beside the chat and shut in. */
export const webPreview: Feature = {
  name: "web preview",
  host() {
    // Nobody can open a page before there is something to click on.
    const service = firstPaint
      .then(() => import("./start-preview.ts"))
      .then(({ startPreview }) => startPreview())
    service.catch(error => logger.error("HTML pages can't be previewed:", error))
    return { webBrowser: loadedOnUse(["navigate", "openExternal"], () => service) }
  },
}
