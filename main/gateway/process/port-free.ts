import { createServer } from "node:net"
import { setTimeout as delay } from "node:timers/promises"
import { logger } from "../../core/logger.ts"

export async function waitForPortFree(port: number, timeoutMs = 30_000): Promise<void> {
  const start = Date.now()
  const elapsed = () => Date.now() - start
  let hasLoggedWaiting = false
  while (elapsed() < timeoutMs) {
    if (await canListen(port)) {
      if (elapsed() > 500) logger.info(`Port ${port} became available after ${elapsed()}ms`)
      return
    }
    if (!hasLoggedWaiting) {
      logger.info(`Waiting for port ${port} to become available (Windows TCP TIME_WAIT)...`)
      hasLoggedWaiting = true
    }
    await delay(500)
  }
  logger.error(`Port ${port} still occupied after ${timeoutMs}ms; aborting startup to avoid port conflict`)
  throw new Error(`Port ${port} still occupied after ${timeoutMs}ms`)
}

function canListen(port: number): Promise<boolean> {
  return new Promise(resolve => {
    const server = createServer()
    server.once("error", () => resolve(false))
    server.listen(port, "127.0.0.1", () => server.close(() => resolve(true)))
  })
}
