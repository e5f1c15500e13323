/** Finds what gets the focus once `element` is gone: the next row of the history list, else the New Chat button. */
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
    // The composer of the chat that is shown next must not take it, until the user goes on.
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
