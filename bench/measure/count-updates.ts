import type { Page } from "playwright-core"
import type { DesktopBridge } from "../../common/bridge.ts"

/** Returns how many session updates per second the bridge passes to the page. */
export async function countUpdates(
  page: Page,
  expected: number,
  send: () => Promise<unknown>,
): Promise<number> {
  const rate = page.evaluate(count => {
    const { desktopBridge } = globalThis as unknown as { desktopBridge: DesktopBridge }
    return new Promise<number>(resolve => {
      let [seen, first] = [0, 0]
      const stop = desktopBridge.ipc.on("chat:acp-session-update", () => {
        first ||= performance.now()
        if (++seen < count) return
        stop()
        resolve((seen / (performance.now() - first)) * 1000)
      })
    })
  }, expected)
  // Waits until the page has added the listener.
  await page.evaluate(() => {})
  await send()
  return rate
}
