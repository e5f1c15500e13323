import { untilPortIsFree } from "../main/gateway/manager/testing/faults-application.ts"
import { startApplication } from "../tests/start-application.ts"
import { againstBareWindow } from "./measure/against-bare-window.ts"

export const name =
  "From the start until a message can be typed, with the gateway, against a bare browser window"

export const run = () =>
  againstBareWindow(async home => {
    await untilPortIsFree()
    const begun = Date.now()
    const { page, end } = await startApplication(home, {})
    const usable = await page.evaluate(untilUsable)
    await end()
    return usable - begun
  })

/** Runs in the page, which reads the clock itself, since the way back would count otherwise. */
async function untilUsable(): Promise<number> {
  while (!document.querySelector("[data-testid=chat-composer-input]:enabled"))
    await new Promise(requestAnimationFrame)
  return Date.now()
}
