import { listenLast } from "./last-listener.ts"

/**
 * Blocks navigation away from the page, which may only load itself again, also with another query. The `beforeunload`
 * listener keeps a click on the window's close button from ending the page: it makes the browser ask the user whether
 * to leave, and the main process answers in the user's place.
 */
export function blockNavigation(open: (url: string) => void): void {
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

/** Refuses drops that the page doesn't handle. A dropped file would otherwise open in place of the page. */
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
