/** The application has no windows of the browser's kind: an address that asks for one goes to the main process. */
export function replaceWindowOpen(open: (url: string) => void): void {
  window.open = url => {
    const address = url && URL.parse(String(url), document.baseURI)
    if (address) open(address.href)
    return null
  }
}
