const longest = 40

/** The end tells whose host it is. */
export const shownHost = ({ host }: URL) => (host.length > longest ? `…${host.slice(1 - longest)}` : host)

/** An address as the browser reads it, which can differ from how it was written. */
export function shownAddress(address: string): string {
  const url = new URL(address)
  return url.href.replace(url.host, () => shownHost(url))
}
