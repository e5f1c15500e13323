import { foldDelayMs } from "../../acp/transcript/folds.ts"

/** Tool calls that have ended fold after a while in which nothing else moves. */
const calmMs = foldDelayMs + 200
/** On a busy machine, frames take as much longer as everything else does. */
const calmFrames = 30
const longestMs = 90_000

/** Resolves when nothing has come, gone or moved for a while. Dots and seconds go on meanwhile. */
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
