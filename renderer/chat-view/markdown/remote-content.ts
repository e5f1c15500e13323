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
export function parseWebUrl(url: string): URL | undefined {
  const page = globalThis.location
  const parsed = URL.parse(url, page?.href)
  return parsed && /^https?:$/.test(parsed.protocol) && parsed.origin !== page?.origin ? parsed : undefined
}

/** Whether a URL must not be loaded, since the user hasn't asked for it yet. */
export function useIsHeldBack(url = "", needsConsent: boolean): boolean {
  const isWanted = useAllowedUrls(urls => urls.has(url))
  return needsConsent && !isWanted && parseWebUrl(url) !== undefined
}

export const allowUrl = (url: string) => useAllowedUrls.setState(urls => new Set([...urls, url]), true)
