import { listenLast } from "./last-listener.ts"

/**
 * Keeps the page where it is: it may load itself anew, with another query, and goes nowhere else. A click on the
 * window's close button doesn't end it unasked either: the browser asks the user before a page with a
 * `beforeunload` listener goes, and the main process answers in the user's place.
 */
export function watchLeaving(open: (url: string) => void): void {
  let reloads = false

  navigation.addEventListener("navigate", event => {
    const { destination, downloadRequest, formData } = event
    if (destination.sameDocument || downloadRequest !== null) return
    const { protocol, origin, pathname } = new URL(destination.url)
    if (
      origin + pathname === location.origin + location.pathname &&
      protocol === location.protocol &&
      !formData
    ) {
      reloads = true
      setTimeout(() => {
        reloads = false
      })
    } else if (event.cancelable) {
      event.preventDefault()
      open(destination.url)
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
