import { setTimeout as wait } from "node:timers/promises"
import { againstBareWindow } from "./measure/against-bare-window.ts"
import { startWithoutGateway } from "./measure/start-without-gateway.ts"

export const name = "From the start to the first paint, against a bare browser window"

export async function run(): Promise<string> {
  let memory = 0
  const times = await againstBareWindow(async (home, isLast) => {
    const application = await startWithoutGateway(home)
    if (isLast) {
      await wait(5000)
      memory = application.memory()
    }
    await application.quit()
    return application.firstPaint
  })
  return `${times}\nmain process after 5 s idle: ${Math.round(memory)} MB`
}
