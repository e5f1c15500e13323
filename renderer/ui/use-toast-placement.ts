import { useEffect, useLayoutEffect, useRef } from "react"
import { useSonner } from "sonner"

const gap = 8

/** Shows new toasts at the bottom right, but above what the user may need next. */
export function useToastPlacement(): void {
  const { toasts } = useSonner()
  /**
   * The last button that was clicked, by its dialog, or by null for the page itself. It is gone when its dialog closes,
   * but the button that opened the dialog isn't.
   */
  const pressed = useRef(new Map<Element | null, Element>())
  useEffect(() => {
    // Enter in a field also clicks its form's button.
    const remember = ({ target }: MouseEvent) => {
      const element = target as Element
      const button = element.closest("button")
      if (button?.closest("[data-sonner-toaster]")) return
      const dialog = element.closest("[role=dialog]")
      if (!dialog) pressed.current.clear()
      if (button) pressed.current.set(dialog, button)
    }
    document.addEventListener("click", remember, true)
    return () => document.removeEventListener("click", remember, true)
  }, [])
  useLayoutEffect(() => {
    const needed = document.querySelectorAll("[aria-invalid=true], [role=dialog] > footer")
    if (toasts.length > 0) placeToasts([...pressed.current.values(), ...needed])
  }, [toasts])
}

function placeToasts(elements: Element[]): void {
  const list = document.querySelector<HTMLElement>("[data-sonner-toaster][data-x-position=right]")
  const toast = list?.querySelector<HTMLElement>("[data-front=true]")
  if (!list || !toast) return
  list.style.removeProperty("--toast-floor")
  const { left, right, bottom } = list.getBoundingClientRect()
  let floor = bottom
  const boxes = elements.flatMap(element =>
    // The buttons of a dialog that is closing disappear with it.
    element.closest("[inert]") ? [] : element.getBoundingClientRect(),
  )
  for (const box of boxes.sort((a, b) => b.top - a.top)) {
    const isBeside = box.right <= left || box.left >= right
    const isAboveOrBelow = box.bottom <= floor - toast.offsetHeight || box.top >= floor
    if (!isBeside && !isAboveOrBelow) floor = box.top - gap
  }
  if (floor < bottom) list.style.setProperty("--toast-floor", `${window.innerHeight - floor}px`)
}
