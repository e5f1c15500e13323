import type { BrowserWindow } from "../../../shell/types.ts"
import type { HostApiContribution } from "../../core/host-api/host-registry.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import type { MarketplaceProvider } from "../skills/marketplace/provider.ts"

export interface ExtensionContext {
  gatewayManager: GatewayManager
  getMainWindow(): BrowserWindow | undefined
  hostApi: {
    /** Answers how to take the actions away again. */
    register(ownerId: string, contributions: HostApiContribution[]): () => void
  }
}

/** Adds to the main process without a change to its code. One with the functions of a marketplace can be it. */
export interface Extension extends Partial<MarketplaceProvider> {
  id: string
  setup(context: ExtensionContext): void | Promise<void>
  teardown?(): void | Promise<void>
  /** What the page can ask for, in modules of the extension's own. */
  getHostApiContributions?(context: ExtensionContext): HostApiContribution[]
}
