import { useLayoutEffect, useState } from "react"

interface Bounds {
  left: number
  top: number
  width: number
  height: number
  fullscreen: boolean
}

/** Where an element is in the window, at every moment. Once it is gone, its last place. */
export function useBounds(element: HTMLElement | null): Bounds | undefined {
  const [bounds, setBounds] = useState<Bounds>()
  useLayoutEffect(() => {
    if (!element) return
    const measure = () => setBounds(boundsOf(element))
    let frame = 0
    const measureSoon = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(measure)
    }
    measure()
    const sizes = new ResizeObserver(measureSoon)
    sizes.observe(element)
    const stop = new AbortController()
    const { signal } = stop
    addEventListener("resize", measureSoon, { signal })
    // Any pane around it may scroll.
    addEventListener("scroll", measureSoon, { signal, capture: true })
    visualViewport?.addEventListener("resize", measureSoon, { signal })
    return () => {
      cancelAnimationFrame(frame)
      sizes.disconnect()
      stop.abort()
    }
  }, [element])
  return bounds
}

function boundsOf(element: HTMLElement): Bounds | undefined {
  const { left, top, width, height } = element.getBoundingClientRect()
  if (!element.isConnected || width <= 0 || height <= 0) return undefined
  const fullscreen = element.closest('[data-testid="file-preview-fullscreen-layer"]') !== null
  return { left, top, width, height, fullscreen }
}
