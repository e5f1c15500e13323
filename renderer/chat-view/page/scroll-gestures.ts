interface Gestures {
  /** Called for a wheel, key or touch that scrolls up, before the view moves. */
  onScrollUp: () => void
  onPress: (isMainButton: boolean) => void
  /** Called when the pointer is released, also outside the view. */
  onRelease: () => void
  /** Called before a click expands something. */
  onExpand: () => void
}

/** Reports how the user scrolls, presses and clicks in a scrolled view, until `signal` is aborted. */
export function watchGestures(
  view: HTMLElement,
  { onScrollUp, onPress, onRelease, onExpand }: Gestures,
  signal: AbortSignal,
): void {
  const passive = { passive: true, signal }
  view.addEventListener(
    "wheel",
    event => {
      if (event.deltaY < 0 && !event.ctrlKey && !scrollsInside(event.target, view)) onScrollUp()
    },
    passive,
  )
  view.addEventListener("keydown", event => isScrollingUpKey(event) && onScrollUp(), passive)

  let touchY = 0
  const readTouch = ({ touches }: TouchEvent) => touches[0]?.clientY ?? 0
  view.addEventListener(
    "touchstart",
    event => {
      touchY = readTouch(event)
    },
    passive,
  )
  view.addEventListener(
    "touchmove",
    event => {
      const y = readTouch(event)
      if (y > touchY) onScrollUp()
      touchY = y
    },
    passive,
  )

  view.addEventListener("pointerdown", ({ button }) => onPress(button === 0), passive)
  for (const event of ["pointerup", "pointercancel"]) addEventListener(event, onRelease, passive)
  view.addEventListener(
    "click",
    ({ target }) => {
      if (target instanceof Element && target.closest("[aria-expanded=false]")) onExpand()
    },
    { capture: true, signal },
  )
}

const scrollUpKeys = new Set(["ArrowUp", "PageUp", "Home"])

const isScrollingUpKey = ({ key, shiftKey }: KeyboardEvent) =>
  scrollUpKeys.has(key) || (key === " " && shiftKey)

/** Whether a scrollable element inside the view, such as a tool's long output, takes an upward wheel event. */
function scrollsInside(target: EventTarget | null, container: HTMLElement): boolean {
  let element = target instanceof Element ? target : null
  while (element && element !== container) {
    const { scrollTop, scrollHeight, clientHeight } = element
    // A list in `column-reverse` stays at its end by itself. Its `scrollTop` is 0 there, and negative above.
    const isReversed = getComputedStyle(element).flexDirection === "column-reverse"
    if (scrollTop > (isReversed ? clientHeight - scrollHeight + 1 : 0)) return true
    element = element.parentElement
  }
  return false
}
