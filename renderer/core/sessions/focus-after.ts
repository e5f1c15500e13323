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
    target?.focus()
  }
}
