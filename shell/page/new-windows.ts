/** The application has no windows of the browser's kind: an address that asks for one goes to the main process. */
export function replaceWindowOpen(open: (url: string) => void): void {
  window.open = url => {
    const address = url && URL.parse(String(url), document.baseURI)
    if (address) open(address.href)
    return null
  }
}

const wish = "tessro-open"

/** In a frame the shell's own world decides about it. The page's scripts may say this too, and get no more by it. */
export function wishForWindow(url: string): void {
  dispatchEvent(new CustomEvent(wish, { detail: url }))
}

export function watchWishes(open: (url: string) => void): void {
  addEventListener(wish, event => open(String((event as CustomEvent).detail)))
}
