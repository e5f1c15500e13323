import type { Page } from "playwright-core"

/** Scrolls to the start of the chat and back, ten seconds each way. */
export function scrollThrough(page: Page): Promise<void> {
  return page.getByTestId("chat-scroll-container").evaluate(async view => {
    view.dispatchEvent(new WheelEvent("wheel", { deltaY: -1 }))
    const frames = 600
    for (const direction of [-1, 1]) {
      const step = (view.scrollHeight / frames) * direction
      const end =
        direction < 0
          ? () => view.scrollTop <= 0
          : () => view.scrollTop + view.clientHeight >= view.scrollHeight - 2
      while (!end()) {
        view.scrollTop += step
        await new Promise(requestAnimationFrame)
      }
    }
  })
}
