import type { Page } from "playwright-core"
import type { DesktopBridge } from "../../common/bridge.ts"
import { spread } from "./compare.ts"

/** The browser doesn't report shorter tasks. */
const longTaskMs = 50

/** How smoothly the page has worked, with times in milliseconds. */
export interface Smoothness {
  /** 0 if no task was long enough for the browser to report it. */
  longestTask: number
  frames: number
  droppedFrames: number
  /** From the arrival of an update to the paint that shows it. */
  updateToPaint: number[]
  /** From the press of a key to the next paint. */
  keyToPaint: number[]
}

interface Watcher {
  end(): Smoothness
}

/** Measures the page while `work` runs. */
export async function watchPage(page: Page, work: () => Promise<unknown>): Promise<Smoothness> {
  const watcher = await page.evaluateHandle(watch)
  await work()
  return watcher.evaluate(({ end }) => end())
}

/** Runs in the page. */
function watch(): Watcher {
  const frameMs = 1000 / 60
  const result: Smoothness = {
    longestTask: 0,
    frames: 0,
    droppedFrames: 0,
    updateToPaint: [],
    keyToPaint: [],
  }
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
    result.droppedFrames += passed - 1
    lastFrame = now
    requestAnimationFrame(count)
  })

  /** Calls `done` after the next paint: what a `MessageChannel` sends in an animation frame arrives after its paint. */
  const afterPaint = (done: () => void) =>
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = done
      port2.postMessage(null)
    })

  addEventListener(
    "keydown",
    ({ timeStamp }) => afterPaint(() => result.keyToPaint.push(performance.now() - timeStamp)),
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
    // Changes below the visible part aren't painted.
    const isInView = view.scrollHeight - view.clientHeight - view.scrollTop < view.clientHeight
    if (!shown.length || !isInView) return
    // The page applies updates in an animation frame, whose paint is still to come: so this message arrives after it.
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => result.updateToPaint.push(...shown.map(time => performance.now() - time))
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
  ms > longTaskMs ? `longest task ${Math.round(ms)} ms (too slow)` : `no task over ${longTaskMs} ms`

/** Does something several times, and returns a line about how smoothly the page has worked. */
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

/** Returns one line about several runs. */
export function describeSmoothness(what: string, results: Smoothness[]): string {
  const median = (pick: (result: Smoothness) => number) =>
    results.map(pick).sort((one, other) => one - other)[results.length >> 1]!
  const task = median(result => result.longestTask)
  const parts = [
    describeLongestTask(task),
    `${median(({ droppedFrames }) => droppedFrames)} of ${median(({ frames }) => frames)} frames dropped`,
  ]
  if (results[0]!.updateToPaint.length)
    parts.push(`update to paint ${spread(results.flatMap(one => one.updateToPaint))} ms`)
  if (results[0]!.keyToPaint.length)
    parts.push(`key to paint ${spread(results.flatMap(one => one.keyToPaint))} ms`)
  return `${what}: ${parts.join(", ")}`
}
