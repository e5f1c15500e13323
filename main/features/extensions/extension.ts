import type { BrowserWindow } from "../../../shell/types.ts"
import type { HostApiContribution } from "../../core/host-api/host-registry.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import type { MarketplaceProvider } from "../skills/marketplace/provider.ts"

export interface ExtensionContext {
  gatewayManager: GatewayManager
  getMainWindow(): BrowserWindow | undefined
  hostApi: {
    /** Returns a function that removes the actions again. */
    register(ownerId: string, contributions: HostApiContribution[]): () => void
  }
}

/**
 * Extends the main process without a change to its code. An extension with all functions of a marketplace can serve as
 * the marketplace.
 */
export interface Extension extends Partial<MarketplaceProvider> {
  id: string
  setup(context: ExtensionContext): void | Promise<void>
  teardown?(): void | Promise<void>
  /** Returns actions for the page's requests, in modules of the extension's own. */
  getHostApiContributions?(context: ExtensionContext): HostApiContribution[]
}
