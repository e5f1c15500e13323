/*
 * Holds the marketplace provider that is currently in use, as state shared by the whole module.
 * Until `setMarketplaceProvider` is called, this is `noMarketplace`, which reports that nothing
 * can be searched or installed and rejects both requests.
 */
import type { MarketplaceCapability, MarketplaceSkill } from "../../../../common/host/skills.ts"

/** A service that offers skills. */
export interface MarketplaceProvider {
  getCapability(): MarketplaceCapability
  search(request: { query?: string; limit?: number }): Promise<MarketplaceSkill[]>
  install(request: { slug: string; version?: string }): Promise<void>
}

export const noMarketplace: MarketplaceProvider = {
  getCapability: () => ({
    mode: "local-only",
    canSearch: false,
    canInstall: false,
    reason: "marketplace-disabled",
  }),
  async search() {
    throw new Error("Marketplace search is disabled")
  },
  async install() {
    throw new Error("Marketplace install is disabled")
  },
}

let provider = noMarketplace

/**
 * Callers should ask again for each request, since a reference they keep would miss a replacement.
 */
export const getMarketplaceProvider = () => provider

export function setMarketplaceProvider(next: MarketplaceProvider): void {
  provider = next
}
