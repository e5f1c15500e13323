import { useEffect } from "react"
import { useLocation, useParams } from "react-router"

const signsOfUse = ["wheel", "pointerdown", "keydown"]

/** Shows the section that the address names, and keeps to it while others still grow, until the page is used. */
export function useSectionScroll(): void {
  const { "*": wanted } = useParams()
  const { key } = useLocation()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same address, asked for again, leads there again.
  useEffect(() => {
    const section = wanted && document.getElementById(`settings-${wanted}`)
    if (!section) return
    // Also called at the beginning.
    const growth = new ResizeObserver(() => section.scrollIntoView())
    growth.observe(section.parentElement!)
    const end = () => {
      growth.disconnect()
      for (const sign of signsOfUse) removeEventListener(sign, end, true)
    }
    for (const sign of signsOfUse) addEventListener(sign, end, true)
    return end
  }, [wanted, key])
}
