import { useEffect, useLayoutEffect, useRef } from "react"
import { useSonner } from "sonner"

const gap = 8

/** A new toast comes at the bottom right, but above the button that raised it and the field that it may be about. */
export function useToastsAside(): void {
  const { toasts } = useSonner()
  const pressed = useRef<Element | null>(null)
  useEffect(() => {
    // Enter in a field presses its form's button, too.
    const remember = ({ target }: MouseEvent) => {
      const button = (target as Element).closest("button")
      if (!button?.closest("[data-sonner-toaster]")) pressed.current = button
    }
    document.addEventListener("click", remember, true)
    return () => document.removeEventListener("click", remember, true)
  }, [])
  useLayoutEffect(() => {
    if (toasts.length > 0) stepAside([pressed.current, ...document.querySelectorAll("[aria-invalid=true]")])
  }, [toasts])
}

function stepAside(elements: (Element | null)[]): void {
  const list = document.querySelector<HTMLElement>("[data-sonner-toaster][data-x-position=right]")
  const toast = list?.querySelector<HTMLElement>("[data-front=true]")
  if (!list || !toast) return
  list.style.removeProperty("--toast-floor")
  const { left, right, bottom } = list.getBoundingClientRect()
  let floor = bottom
  const boxes = elements.flatMap(element =>
    // A dialog that closes takes its buttons with it.
    element && !element.closest("[inert]") ? element.getBoundingClientRect() : [],
  )
  for (const box of boxes.sort((a, b) => b.top - a.top)) {
    const isBeside = box.right <= left || box.left >= right
    const isAboveOrBelow = box.bottom <= floor - toast.offsetHeight || box.top >= floor
    if (!isBeside && !isAboveOrBelow) floor = box.top - gap
  }
  if (floor < bottom) list.style.setProperty("--toast-floor", `${window.innerHeight - floor}px`)
}
