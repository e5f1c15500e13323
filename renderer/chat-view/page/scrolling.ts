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
