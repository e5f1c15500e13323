/**
 * Listens after every listener of the page, whenever that was added: what the page has consumed is the page's.
 */
export function listenLast<K extends keyof WindowEventMap>(
  type: K,
  listener: (event: WindowEventMap[K]) => void,
): void {
  addEventListener(
    type,
    () => {
      removeEventListener(type, listener)
      addEventListener(type, listener)
    },
    true,
  )
}
