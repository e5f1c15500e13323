const maxHostLength = 40

/** Truncates a long host name at its start, since its end says to whom it belongs. */
export const shownHost = ({ host }: URL) =>
  host.length > maxHostLength ? `…${host.slice(1 - maxHostLength)}` : host

/** Returns a URL as the browser reads it, which can differ from how it was written. */
export function shownUrl(url: string): string {
  const parsed = new URL(url)
  return parsed.href.replace(parsed.host, () => shownHost(parsed))
}
