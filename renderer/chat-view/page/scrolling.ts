import { flushSync } from "react-dom"

/** The list would hear of it in the next frame, and draw this one without the rows that come into view. */
export const tellScrolled = (view: HTMLElement) => flushSync(() => view.dispatchEvent(new Event("scroll")))

const fewestFrames = 2
const mostFrames = 12

/** Brings the view to the end, frame by frame, until the rows there have been measured. Answers how to stop. */
export function waitUntilSettled(
  container: HTMLElement,
  goToEnd: () => void,
  onSettled = () => {},
): () => void {
  let frames = 0
  let height = 0
  let frame = requestAnimationFrame(function look() {
    goToEnd()
    const isSettled = container.scrollHeight === height && frames >= fewestFrames
    height = container.scrollHeight
    frames++
    if (isSettled || frames >= mostFrames) onSettled()
    else frame = requestAnimationFrame(look)
  })
  return () => cancelAnimationFrame(frame)
}

/** Longer than the list remembers how it came to its place. */
const holdMs = 300

const topOf = (element: Element) => element.getBoundingClientRect().top
const rowsOf = (view: HTMLElement) => [...view.querySelectorAll("[data-row]")]

/** The one that the view begins with. */
const firstRow = (view: HTMLElement) => rowsOf(view).findLast(row => topOf(row) <= topOf(view))

/**
 * Keeps the text in its place when the user takes hold of it. A list that has just gone down would go on with a row that
 * grows beyond the view. Ends by itself, also when the user moves the view.
 */
export function holdStill(view: HTMLElement, row = firstRow(view)): AbortController {
  const hold = new AbortController()
  const { signal } = hold
  let { scrollTop } = view
  const place = row && topOf(row)
  // Called before the change is drawn.
  const heights = new MutationObserver(() => {
    const way = row?.isConnected ? topOf(row) - place! : 0
    if (Math.abs(way) >= 1) {
      // What it remembers then is the way back.
      tellScrolled(view)
      view.scrollTop += way
      tellScrolled(view)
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
 * For when rows have just come above those that are being read. The list then counts each row that it measures as one of
 * them, also those below the view.
 */
export const holdBelowNewRows = (view: HTMLElement) =>
  holdStill(
    view,
    rowsOf(view).find(row => topOf(row) >= topOf(view)),
  )
