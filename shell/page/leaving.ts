import { listenLast } from "./last-listener.ts"

/**
 * Keeps the page on its own origin, and a click on the window's close button from ending it unasked. The browser
 * asks the user before a page with a `beforeunload` listener goes; the main process answers in the user's place.
 */
export function watchLeaving(open: (url: string) => void): void {
  let reloads = false

  navigation.addEventListener("navigate", event => {
    if (event.destination.sameDocument || event.downloadRequest !== null) return
    const { protocol, origin } = new URL(event.destination.url)
    if (origin === location.origin && protocol === location.protocol) {
      reloads = true
      setTimeout(() => {
        reloads = false
      })
    } else if (event.cancelable) {
      event.preventDefault()
      open(event.destination.url)
    }
  })

  addEventListener("beforeunload", event => {
    if (!reloads) event.preventDefault()
  })
}

/** A file dropped where the page has no use for it would open in the page's place. */
export function refuseStrayDrops(): void {
  listenLast("dragover", event => {
    if (event.defaultPrevented || !event.dataTransfer || isTextForField(event)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = "none"
  })
  listenLast("drop", event => {
    if (!isTextForField(event)) event.preventDefault()
  })
}

function isTextForField(event: DragEvent): boolean {
  const [target] = event.composedPath()
  const isField = target instanceof Element && target.matches(":read-write")
  return isField && !event.dataTransfer?.types.includes("Files")
}
