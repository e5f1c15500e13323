let area: HTMLElement | undefined

/**
 * Has a screen reader say what others see. Only what comes into an element that was there before is said, and only
 * when that element stays in its place: what stands in rows that scroll is said again and again.
 */
export function speak(text: string): void {
  if (!area) {
    area = document.createElement("div")
    area.ariaLive = "polite"
    area.className = "sr-only"
    document.body.append(area)
  }
  const line = document.createElement("p")
  line.textContent = text
  // After the element that has just got the focus.
  setTimeout(() => area?.append(line), 300)
  // It would be found by a search in the page, and read a second time at its end.
  setTimeout(() => line.remove(), 1000)
}
