import { useLayoutEffect, useState } from "react"

interface Bounds {
  left: number
  top: number
  width: number
  height: number
  fullscreen: boolean
}

/**
 * Returns where an element is in the window, and follows its movements. Without an element, returns the last position.
 */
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
    // Any element around it can scroll.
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
