let area: ShadowRoot | undefined

/** Stays for the life of the page: only what comes into a place that was there before is said. */
function createArea(): ShadowRoot {
  const place = document.createElement("div")
  place.ariaLive = "polite"
  place.className = "sr-only"
  document.body.append(place)
  // What is said is no text of the page, and whatever looks for one there shall not find it.
  return place.attachShadow({ mode: "closed" })
}

/**
 * Has a screen reader say what others see. A status in the page itself does for that only where it stays in its place:
 * in rows that scroll it is said again and again.
 */
export function announce(text: string): void {
  area ??= createArea()
  const line = document.createElement("p")
  line.textContent = text
  // After the element that has just got the focus.
  setTimeout(() => area?.append(line), 300)
  // Who reads to the end of the page has heard it.
  setTimeout(() => line.remove(), 1000)
}
