import { listProviderVendors } from "../vendors.ts"

const hostOf = (address = "") => URL.parse(address)?.host

/** Whether a service answers there that Tessro knows, and no server of the user's own. */
export const isVendorsAddress = (address: string): boolean =>
  listProviderVendors().some(
    ({ id, providerConfig }) => id !== "ollama" && hostOf(providerConfig?.baseUrl) === hostOf(address),
  )
