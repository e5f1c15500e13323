import { type MouseEvent, useRef } from "react"

/**
 * Ignores the second half of a double click if another row is under the pointer by then: a skill that is switched off
 * moves immediately.
 */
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
