import { logger } from "../../../core/logger.ts"
import { textOf } from "../../../core/text-of.ts"
import { sleep } from "../sleep.ts"
import { isGatewayStartingError } from "./start-failures.ts"

interface ConnectRetry {
  connect(): Promise<void>
  beforeAttempt(): void
  retryDelaysMs: number[]
}

/** Retries the handshake, which the gateway rejects while it listens already but is still loading. */
export async function connectWithStartupRetry({ connect, beforeAttempt, retryDelaysMs }: ConnectRetry) {
  const retries = retryDelaysMs.length
  for (let retry = 0; ; retry++) {
    beforeAttempt()
    try {
      await connect()
      if (retry > 0) logger.info(`Gateway connect succeeded after ${retry + 1} attempt(s)`)
      return
    } catch (error) {
      const delay = retryDelaysMs[retry]
      if (delay === undefined || !isGatewayStartingError(error)) throw error
      logger.warn(
        `Gateway connect rejected while still starting (${textOf(error)}); retrying in ${delay}ms (${retry + 1}/${retries})`,
      )
      await sleep(delay)
    }
  }
}
