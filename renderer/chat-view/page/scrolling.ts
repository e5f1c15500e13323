const keysUp = new Set(["ArrowUp", "PageUp", "Home"])

export const isScrollingUpKey = ({ key, shiftKey }: KeyboardEvent) =>
  keysUp.has(key) || (key === " " && shiftKey)

/** Whether something inside, such as a tool's long output, takes an upward movement of the wheel. */
export function scrollsInside(target: EventTarget | null, container: HTMLElement): boolean {
  let element = target instanceof Element ? target : null
  while (element && element !== container) {
    const { scrollTop, scrollHeight, clientHeight } = element
    // What keeps to its own end counts its way from there.
    const isReversed = getComputedStyle(element).flexDirection === "column-reverse"
    if (scrollTop > (isReversed ? clientHeight - scrollHeight + 1 : 0)) return true
    element = element.parentElement
  }
  return false
}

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
