import { flushSync } from "react-dom"

/**
 * Emits a scroll event immediately. The browser's own event comes in the next frame, so the virtual list would draw
 * this one without the rows that come into view.
 */
export const emitScrollEvent = (view: HTMLElement) => flushSync(() => view.dispatchEvent(new Event("scroll")))

const minFrames = 2
const maxFrames = 12

/**
 * Calls `goToEnd` in each frame until the rows at the end have been measured, or for `maxFrames`. Returns a function
 * that cancels this.
 */
export function repeatUntilMeasured(
  container: HTMLElement,
  goToEnd: () => void,
  onMeasured = () => {},
): () => void {
  let frames = 0
  let height = 0
  let frame = requestAnimationFrame(function look() {
    goToEnd()
    const isMeasured = container.scrollHeight === height && frames >= minFrames
    height = container.scrollHeight
    frames++
    if (isMeasured || frames >= maxFrames) onMeasured()
    else frame = requestAnimationFrame(look)
  })
  return () => cancelAnimationFrame(frame)
}

/** Milliseconds. Longer than the virtual list remembers in which direction it has scrolled (150 ms). */
const holdMs = 300

const topOf = (element: Element) => element.getBoundingClientRect().top
const rowsOf = (view: HTMLElement) => [...view.querySelectorAll("[data-row]")]

/** Returns the row at the top edge of the view. */
const firstRow = (view: HTMLElement) => rowsOf(view).findLast(row => topOf(row) <= topOf(view))

/**
 * Keeps the text in its place when the user begins to select it or to scroll up. A virtual list that has just scrolled
 * down would otherwise follow the growth of a row that begins above the view.
 *
 * Ends after `holdMs`, when the view is scrolled, or when the returned controller is aborted.
 */
export function holdStill(view: HTMLElement, row = firstRow(view)): AbortController {
  const hold = new AbortController()
  const { signal } = hold
  let { scrollTop } = view
  const rowTop = row && topOf(row)
  // Runs before the change is painted.
  const heights = new MutationObserver(() => {
    const movedBy = row?.isConnected ? topOf(row) - rowTop! : 0
    if (Math.abs(movedBy) >= 1) {
      // With two events, the list records an upward scroll, and no longer follows the growth of a row.
      emitScrollEvent(view)
      view.scrollTop += movedBy
      emitScrollEvent(view)
    }
    scrollTop = view.scrollTop
  })
  heights.observe(view, { subtree: true, attributeFilter: ["style"] })
  const timer = setTimeout(() => hold.abort(), holdMs)
  signal.addEventListener("abort", () => {
    heights.disconnect()
    clearTimeout(timer)
  })
  view.addEventListener(
    "scroll",
    ({ isTrusted }) => isTrusted && view.scrollTop !== scrollTop && hold.abort(),
    { signal },
  )
  return hold
}

/**
 * Keeps the text in its place after rows were added above it. The virtual list then keeps its distance from its end, so
 * each row that it measures would move the view, even a row below it.
 */
export const holdBelowNewRows = (view: HTMLElement) =>
  holdStill(
    view,
    rowsOf(view).find(row => topOf(row) >= topOf(view)),
  )
