/** Adds a listener that runs after all of the page's, even later ones, so that `defaultPrevented` is final. */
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
