import { create } from "zustand"

/**
 * The URLs on the web whose media the user wants to see, until the page is reloaded: a row that is scrolled out of view
 * and back shows its image again.
 */
const useAllowedUrls = create<ReadonlySet<string>>(() => new Set())

/**
 * Returns a URL as the browser reads it: "//host/a.png" leads to the web, too. Returns undefined if it doesn't lead to
 * the web.
 */
export function parseWebUrl(address: string): URL | undefined {
  const page = globalThis.location
  const url = URL.parse(address, page?.href)
  return url && /^https?:$/.test(url.protocol) && url.origin !== page?.origin ? url : undefined
}

/** Whether a URL must not be loaded, since the user hasn't asked for it yet. */
export function useIsHeldBack(address = "", waits: boolean): boolean {
  const isWanted = useAllowedUrls(urls => urls.has(address))
  return waits && !isWanted && parseWebUrl(address) !== undefined
}

export const allowUrl = (address: string) =>
  useAllowedUrls.setState(urls => new Set([...urls, address]), true)
