const maxHostLength = 40

/** Truncates a long host name at its start, since its end says to whom it belongs. */
export const shownHost = ({ host }: URL) =>
  host.length > maxHostLength ? `…${host.slice(1 - maxHostLength)}` : host

/** Returns a URL as the browser reads it, which can differ from how it was written. */
export function shownUrl(address: string): string {
  const url = new URL(address)
  return url.href.replace(url.host, () => shownHost(url))
}
