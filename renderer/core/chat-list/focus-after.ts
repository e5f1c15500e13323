/**
 * Returns a function that moves the focus after `element` has been removed: to the next row of the history list, or
 * else to the New Chat button.
 */
export function focusAfter(element: Element | null | undefined): () => void {
  const rows = [...document.querySelectorAll<HTMLElement>('[data-testid="session-history"] li > button')]
  const next = rows.find(
    row =>
      element &&
      !element.contains(row) &&
      element.compareDocumentPosition(row) & Node.DOCUMENT_POSITION_FOLLOWING,
  )
  return () => {
    const target = next?.isConnected
      ? next
      : document.querySelector<HTMLElement>('[data-testid="sidebar-new-chat"]')
    if (!target) return
    // Keeps the composer of the next chat from taking the focus, until the user moves on: see `offerFocus`.
    target.dataset.keepsFocus = ""
    const listeners = new AbortController()
    const release = () => {
      delete target.dataset.keepsFocus
      listeners.abort()
    }
    for (const event of ["blur", "click"])
      target.addEventListener(event, release, { signal: listeners.signal })
    target.focus()
  }
}
