/*
 * Clicks a chat's row in the sidebar, then checks in each animation frame whether the chat is
 * shown. Clock and checks run within the page, so round trips to the browser don't add to the
 * time.
 */
import type { Page } from "playwright-core"

/** Returns the milliseconds from the click until the chat's end is on the screen. */
export function timeChatOpening(page: Page, sessionKey: string): Promise<number> {
  return page.evaluate(async row => {
    const find = (id: string) => document.querySelector<HTMLElement>(`[data-testid="${id}"]`)
    // The former chat's timeline may still be there after the click, scrolled to its end.
    // Comparing elements keeps it from counting as the new one.
    const before = find("acp-chat-timeline")
    const view = find("chat-scroll-container")!
    const begun = performance.now()
    find(row)!.click()
    const isShown = () => {
      const transcript = find("acp-chat-timeline")
      // The pixels hidden below the visible part. `scrollTop` can be a fraction, so the end is
      // rarely exactly 0.
      const distance = view.scrollHeight - view.clientHeight - view.scrollTop
      return transcript && transcript !== before && view.style.visibility !== "hidden" && distance < 2
    }
    while (!isShown()) await new Promise(requestAnimationFrame)
    return performance.now() - begun
  }, `sidebar-session-${sessionKey}`)
}
