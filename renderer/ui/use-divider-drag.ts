import { type PointerEvent, useEffect, useEffectEvent, useState } from "react"

/** Reports the pointer's position while a line between two parts of the window is being dragged. */
export function useDividerDrag(onMove: (clientX: number) => void) {
  const [isDragging, setDragging] = useState(false)
  const follow = useEffectEvent(({ clientX }: globalThis.PointerEvent) => onMove(clientX))

  useEffect(() => {
    if (!isDragging) return
    const listeners = new AbortController()
    const { signal } = listeners
    const end = () => setDragging(false)
    addEventListener("pointermove", event => follow(event), { signal })
    addEventListener("pointerup", end, { signal })
    addEventListener("pointercancel", end, { signal })
    Object.assign(document.body.style, { cursor: "col-resize", userSelect: "none" })
    return () => {
      listeners.abort()
      Object.assign(document.body.style, { cursor: "", userSelect: "" })
    }
  }, [isDragging])

  const onPointerDown = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.preventDefault()
    event.stopPropagation()
    try {
      event.currentTarget.setPointerCapture(event.pointerId)
    } catch {
      // The window's listeners get the pointer's events in any case, as long as it stays over the page.
    }
    setDragging(true)
  }
  return { isDragging, onPointerDown }
}
