import { listProviderVendors } from "../vendors.ts"

const hostOf = (address = "") => URL.parse(address)?.host

/** Whether a URL has the host of a known vendor. Ollama's is a server of the user's own. */
export const isVendorUrl = (address: string): boolean =>
  listProviderVendors().some(
    ({ id, providerConfig }) => id !== "ollama" && hostOf(providerConfig?.baseUrl) === hostOf(address),
  )
