import { useEffect } from "react"
import { useLocation, useParams } from "react-router"

const interactionEvents = ["wheel", "pointerdown", "keydown"]

/**
 * Scrolls to the section that the path names, and again whenever others grow while they load, until the user touches
 * the page.
 */
export function useSectionScroll(): void {
  const { "*": wanted } = useParams()
  const { key } = useLocation()
  // biome-ignore lint/correctness/useExhaustiveDependencies: `key` is new if the same link is clicked again.
  useEffect(() => {
    const section = wanted && document.getElementById(`settings-${wanted}`)
    if (!section) return
    // An observer is also called once at the start, which scrolls there for the first time.
    const growth = new ResizeObserver(() => section.scrollIntoView())
    growth.observe(section.parentElement!)
    const end = () => {
      growth.disconnect()
      for (const sign of interactionEvents) removeEventListener(sign, end, true)
    }
    for (const sign of interactionEvents) addEventListener(sign, end, true)
    return end
  }, [wanted, key])
}
