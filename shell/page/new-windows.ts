/** Replaces `window.open`, since the application opens no browser windows. Calls `open` with the URL instead. */
export function replaceWindowOpen(open: (url: string) => void): void {
  window.open = url => {
    const address = url && URL.parse(String(url), document.baseURI)
    if (address) open(address.href)
    return null
  }
}

const wish = "tessro-open"

/**
 * Passes the URL to the shell's isolated world, which decides about those of frames. The page's scripts can do the
 * same, and gain nothing by it.
 */
export function wishForWindow(url: string): void {
  dispatchEvent(new CustomEvent(wish, { detail: url }))
}

export function watchWishes(open: (url: string) => void): void {
  addEventListener(wish, event => open(String((event as CustomEvent).detail)))
}
