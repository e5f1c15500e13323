import { logger } from "../../core/logger.ts"
import { getMainWindow } from "../../core/window/main-window.ts"
import type { Feature, Parts } from "../../feature.ts"
import { noMarketplace, setMarketplaceProvider } from "../skills/marketplace/provider.ts"
import type { ExtensionContext } from "./extension.ts"
import { loadExtensionsFromManifest } from "./load-extensions.ts"
import { ExtensionRegistry } from "./registry.ts"

export const extensionRegistry = new ExtensionRegistry()

/** Loads the extensions of the main process. Some built-in features are extensions as well. */
export const extensions: Feature = {
  name: "extensions",
  host(parts) {
    startExtensions(parts).catch(error => logger.error("[extensions] The start failed:", error))
    return {}
  },
  // Not awaited: the end of the application doesn't wait for extensions.
  stop: () => void extensionRegistry.teardownAll(),
}

async function startExtensions({ gatewayManager, hostRegistry }: Parts): Promise<void> {
  const context: ExtensionContext = {
    gatewayManager,
    getMainWindow,
    hostApi: {
      register: (ownerId, contributions) =>
        hostRegistry.registerExtensionContributions(ownerId, contributions),
    },
  }
  const loading = loadExtensionsFromManifest(extensionRegistry, context)
  if (loading) await loading
  await extensionRegistry.initialize(context)
  setMarketplaceProvider(extensionRegistry.getMarketplaceProvider() ?? noMarketplace)
}
