import { type MouseEvent, useRef } from "react"

/** A skill that is switched off moves away at once. The second half of a double click isn't meant for the next one. */
export function useRowClicks() {
  const clicked = useRef<Element>(null)
  return {
    onClickCapture(event: MouseEvent<HTMLElement>) {
      const row = (event.target as Element).closest("li")
      if (event.detail > 1 && row !== clicked.current) event.stopPropagation()
      else clicked.current = row
    },
  }
}
