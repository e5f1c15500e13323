let liveRegion: ShadowRoot | undefined

/** Creates the live region, which stays for the life of the page: screen readers only announce what is added to one. */
function createLiveRegion(): ShadowRoot {
  const place = document.createElement("div")
  place.ariaLive = "polite"
  place.className = "sr-only"
  document.body.append(place)
  // Announcements aren't part of the page's text, so a search for text on the page mustn't find them.
  return place.attachShadow({ mode: "closed" })
}

/**
 * Makes screen readers announce what others see. A live region in the page itself works only if it stays in place: in
 * rows that scroll, it is announced again and again.
 */
export function announce(text: string): void {
  liveRegion ??= createLiveRegion()
  const line = document.createElement("p")
  line.textContent = text
  // Waits until the element that has just got the focus has been announced.
  setTimeout(() => liveRegion?.append(line), 300)
  // Somebody who reads on to the end of the page has already heard it.
  setTimeout(() => line.remove(), 1000)
}
