import type { Page } from "playwright-core"
import type { DesktopBridge } from "../../common/bridge.ts"
import { spread } from "./compare.ts"

/** Shorter ones are not reported by the browser. */
const longestTaskMs = 50

/** How smoothly the page worked, times in milliseconds. */
export interface Smoothness {
  /** 0 when no task was long enough for the browser to report it, which is 50 ms. */
  longestTask: number
  frames: number
  dropped: number
  /** From the arrival of an update to the paint that shows it. */
  updates: number[]
  /** From the press of a key to the next paint. */
  keys: number[]
}

interface Watcher {
  end(): Smoothness
}

/** Watches the page while `work` is done in it. */
export async function watchPage(page: Page, work: () => Promise<unknown>): Promise<Smoothness> {
  const watcher = await page.evaluateHandle(watch)
  await work()
  return watcher.evaluate(({ end }) => end())
}

/** Runs in the page. */
function watch(): Watcher {
  const frameMs = 1000 / 60
  const result: Smoothness = { longestTask: 0, frames: 0, dropped: 0, updates: [], keys: [] }
  const watching = new AbortController()

  const tasks = new PerformanceObserver(list => {
    for (const { duration } of list.getEntries()) result.longestTask = Math.max(result.longestTask, duration)
  })
  tasks.observe({ type: "longtask" })

  let lastFrame = performance.now()
  requestAnimationFrame(function count(now) {
    if (watching.signal.aborted) return
    const passed = Math.max(1, Math.round((now - lastFrame) / frameMs))
    result.frames += passed
    result.dropped += passed - 1
    lastFrame = now
    requestAnimationFrame(count)
  })

  /** A message that is sent while a frame is made arrives when it has been painted. */
  const afterPaint = (done: () => void) =>
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = done
      port2.postMessage(null)
    })

  addEventListener(
    "keydown",
    ({ timeStamp }) => afterPaint(() => result.keys.push(performance.now() - timeStamp)),
    { capture: true, signal: watching.signal },
  )

  const view = document.querySelector("[data-testid=chat-scroll-container]") ?? document.body
  let arrived: number[] = []
  const { desktopBridge } = globalThis as unknown as { desktopBridge: DesktopBridge }
  const listening = (["chat:acp-session-update", "gateway:chat-message"] as const).map(channel =>
    desktopBridge.ipc.on(channel, () => {
      arrived.push(performance.now())
    }),
  )
  const drawn = new MutationObserver(() => {
    const shown = arrived
    arrived = []
    // What is written below the view isn't painted.
    const isInView = view.scrollHeight - view.clientHeight - view.scrollTop < view.clientHeight
    if (!shown.length || !isInView) return
    // The change was made in a frame that is still to be painted.
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => result.updates.push(...shown.map(time => performance.now() - time))
    port2.postMessage(null)
  })
  drawn.observe(view, { subtree: true, childList: true, characterData: true, attributes: true })

  return {
    end() {
      watching.abort()
      for (const observer of [tasks, drawn]) observer.disconnect()
      for (const stop of listening) stop()
      return result
    },
  }
}

export const describeLongestTask = (ms: number) =>
  ms > longestTaskMs ? `longest task ${Math.round(ms)} ms (too slow)` : `no task over ${longestTaskMs} ms`

/** Does something several times, and says in a line how smoothly the page worked. */
export async function measureSmoothness(
  page: Page,
  what: string,
  work: () => Promise<unknown>,
  runs = 3,
): Promise<string> {
  const results: Smoothness[] = []
  for (let run = 0; run < runs; run++) results.push(await watchPage(page, work))
  return describeSmoothness(what, results)
}

/** One line about several runs. */
export function describeSmoothness(what: string, results: Smoothness[]): string {
  const middle = (pick: (result: Smoothness) => number) =>
    results.map(pick).sort((one, other) => one - other)[results.length >> 1]!
  const task = middle(result => result.longestTask)
  const parts = [
    describeLongestTask(task),
    `${middle(({ dropped }) => dropped)} of ${middle(({ frames }) => frames)} frames dropped`,
  ]
  if (results[0]!.updates.length)
    parts.push(`update to paint ${spread(results.flatMap(one => one.updates))} ms`)
  if (results[0]!.keys.length) parts.push(`key to paint ${spread(results.flatMap(one => one.keys))} ms`)
  return `${what}: ${parts.join(", ")}`
}
