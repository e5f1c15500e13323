import { logger } from "../../core/logger.ts"

export type TransportHealth = { ok: true; uptime?: number } | { ok: false; error: string }

interface HealthCheckOptions {
  intervalMs: number
  shouldCheck(): boolean
  check(): TransportHealth
  onUnhealthy(error: string): void
}

/** Looks again and again whether the socket is still open. */
export class HealthCheck {
  #timer: NodeJS.Timeout | undefined

  start({ intervalMs, shouldCheck, check, onUnhealthy }: HealthCheckOptions) {
    this.stop()
    this.#timer = setInterval(() => {
      if (!shouldCheck()) return
      const health = check()
      if (health.ok) return
      logger.warn(`Gateway health check failed: ${health.error}`)
      onUnhealthy(health.error)
    }, intervalMs)
  }

  stop() {
    clearInterval(this.#timer)
  }
}
