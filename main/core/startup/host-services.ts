import { ipcMain } from "#shell"
import { openExternalLink } from "../external-links.ts"
import type { Parts } from "./parts.ts"
import type { StartupStep } from "./step.ts"

export const hostServicesStep: StartupStep = {
  name: "host services",
  inTestMode: true,
  awaited: true,
  async run(parts) {
    try {
      const { features } = await import("../../features.ts")
      parts.features = features
      for (const { host } of features) if (host) parts.hostRegistry.registerCoreServices(host(parts))
      for (const { pageEvents } of features) pageEvents?.(parts)
      answerLegacyAppRequests(parts)
      // The bridge's own shortcut for links.
      ipcMain.handle("shell:openExternal", async (_event, url: string) => void (await openExternalLink(url)))
    } finally {
      parts.hostServicesReady.resolve()
    }
  },
}

/** Only pages of earlier versions ask this way. */
function answerLegacyAppRequests(parts: Parts): void {
  const load = async () => {
    const { legacyAppRequestFor } = await import("../legacy-app-request.ts")
    return legacyAppRequestFor(parts)
  }
  let answer: ReturnType<typeof load> | undefined
  ipcMain.handle("app:request", async (_event, request: unknown) => {
    answer ??= load()
    return (await answer)(request)
  })
}
