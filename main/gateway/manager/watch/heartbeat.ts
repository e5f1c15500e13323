/*
 * Pings at a fixed interval and reports once when too many pings in a row stay unanswered. Each
 * tick first judges the previous ping and then sends the next one. A response or a rearm clears
 * the count and permits another report.
 */
import { logger } from "../../../core/logger.ts"

export interface HeartbeatOptions {
  intervalMs: number
  /**
   * Should not exceed intervalMs: each tick renews the time of the last ping, so punctual ticks
   * would never reach a longer timeout.
   */
  timeoutMs: number
  maxConsecutiveMisses: number
  sendPing(): void
  onTimeout(misses: number): void
}

/** Pings the gateway and counts the pings without response. Any frame or pong is a response. */
export class Heartbeat {
  #timer: NodeJS.Timeout | undefined
  #lastPingAt = 0
  /**
   * Zero means that there is no earlier tick to compare with, so no stall is detected.
   */
  #lastTickAt = 0
  #waiting = false
  #misses = 0
  #timedOut = false

  start(options: HeartbeatOptions) {
    this.stop()
    this.rearm()
    this.#timer = setInterval(() => this.tick(options), options.intervalMs)
  }

  stop() {
    clearInterval(this.#timer)
    this.#timer = undefined
    this.rearm(0)
  }

  /** Resets the count to zero. */
  rearm(now = Date.now()) {
    this.#lastPingAt = 0
    this.#lastTickAt = now
    this.#waiting = false
    this.#misses = 0
    this.#timedOut = false
  }

  markAlive(source: "message" | "pong") {
    if (this.#misses > 0) logger.debug(`Gateway heartbeat recovered via ${source} (misses=${this.#misses})`)
    this.#waiting = false
    this.#misses = 0
    this.#timedOut = false
  }

  /** `now` is the wall clock, since a monotonic one may stand still while the machine sleeps. */
  tick(options: HeartbeatOptions, now = Date.now()) {
    const { intervalMs, timeoutMs, maxConsecutiveMisses, sendPing, onTimeout } = options
    const gap = now - this.#lastTickAt
    // At an interval of 60 seconds, a gap of 130 seconds is a stall and one of 110 is not.
    const stalled = this.#lastTickAt > 0 && gap > 2 * intervalMs
    this.#lastTickAt = now
    if (stalled) {
      logger.warn(
        `Gateway heartbeat: event-loop stall detected (gap=${gap}ms, interval=${intervalMs}ms) — re-arming without counting a miss`,
      )
    } else if (this.#waiting && now - this.#lastPingAt >= timeoutMs) {
      this.#waiting = false
      this.#misses += 1
      logger.warn(
        `Gateway heartbeat missed (${this.#misses}/${maxConsecutiveMisses}, timeout=${timeoutMs}ms)`,
      )
      if (this.#misses >= maxConsecutiveMisses && !this.#timedOut) {
        // Set before the callback, which may rearm the heartbeat and thereby clear it again.
        this.#timedOut = true
        onTimeout(this.#misses)
        return
      }
    }
    sendPing()
    this.#waiting = true
    this.#lastPingAt = now
  }
}
