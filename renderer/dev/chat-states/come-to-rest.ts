import { foldDelayMs } from "../../acp/transcript/folds.ts"

/** Milliseconds. Longer than the delay after which finished tool calls fold. */
const calmMs = foldDelayMs + 200
/** Frames are counted as well: on a busy machine, everything takes longer, and so do they. */
const calmFrames = 30
const longestMs = 90_000

/** Resolves when no element was added, removed or moved for a while. Animated dots and running seconds don't count. */
export const comeToRest = () =>
  new Promise<void>((resolve, reject) => {
    let frames = 0
    let lastChange = performance.now()
    const observer = new MutationObserver(() => {
      frames = 0
      lastChange = performance.now()
    })
    observer.observe(document, { subtree: true, childList: true, attributeFilter: ["style"] })
    const count = () => {
      frames++
      const now = performance.now()
      const isCalm = frames >= calmFrames && now - lastChange >= calmMs
      if (!isCalm && now < longestMs) return requestAnimationFrame(count)
      observer.disconnect()
      if (isCalm) resolve()
      else reject(new Error("The page doesn't come to rest"))
    }
    count()
  })
