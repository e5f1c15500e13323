/** Replaces `window.open`, since the application opens no browser windows. Calls `open` with the URL instead. */
export function replaceWindowOpen(open: (url: string) => void): void {
  window.open = url => {
    const address = url && URL.parse(String(url), document.baseURI)
    if (address) open(address.href)
    return null
  }
}

const requestEvent = "tessro-open"

/**
 * To be called in a frame. Passes the URL to the shell's isolated world, whose popup blocker decides about it. The
 * page's scripts can do the same, and gain nothing by it.
 */
export function requestWindow(url: string): void {
  dispatchEvent(new CustomEvent(requestEvent, { detail: url }))
}

export function watchWindowRequests(open: (url: string) => void): void {
  addEventListener(requestEvent, event => open(String((event as CustomEvent).detail)))
}
