interface Gestures {
  /** By wheel, key or finger. The view moves only after it. */
  onScrollUp: () => void
  onPress: (isMainButton: boolean) => void
  /** Also outside of the view. */
  onLetGo: () => void
  /** Something folded is about to open. */
  onOpen: () => void
}

/** Tells what the user does with a scrolled view, until `signal` ends it. */
export function watchGestures(
  view: HTMLElement,
  { onScrollUp, onPress, onLetGo, onOpen }: Gestures,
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
  for (const event of ["pointerup", "pointercancel"]) addEventListener(event, onLetGo, passive)
  view.addEventListener(
    "click",
    ({ target }) => {
      if (target instanceof Element && target.closest("[aria-expanded=false]")) onOpen()
    },
    { capture: true, signal },
  )
}

const keysUp = new Set(["ArrowUp", "PageUp", "Home"])

const isScrollingUpKey = ({ key, shiftKey }: KeyboardEvent) => keysUp.has(key) || (key === " " && shiftKey)

/** Whether something inside, such as a tool's long output, takes an upward movement of the wheel. */
function scrollsInside(target: EventTarget | null, container: HTMLElement): boolean {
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
