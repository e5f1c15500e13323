const next = (count: number) => (count >= Number.MAX_SAFE_INTEGER ? 0 : count + 1)

/** Suppresses a restart that comes right after another one (a cooldown). */
export class GatewayRestartGovernor {
  readonly #cooldownMs: number
  #lastRestartAt = 0
  #suppressed = 0
  #executed = 0

  constructor(cooldownMs: number) {
    this.#cooldownMs = cooldownMs
  }

  decide(now: number): { allow: true } | { allow: false; reason: "cooldown_active"; retryAfterMs: number } {
    const retryAfterMs = this.getRemainingCooldownMs(now)
    if (retryAfterMs === 0) return { allow: true }
    this.#suppressed = next(this.#suppressed)
    return { allow: false, reason: "cooldown_active", retryAfterMs }
  }

  recordExecuted(now: number) {
    this.#executed = next(this.#executed)
    this.#lastRestartAt = now
  }

  getRemainingCooldownMs(now: number) {
    const elapsed = now - this.#lastRestartAt
    // Negative if the clock was set back, which mustn't block restarts for hours.
    return elapsed < 0 ? 0 : Math.max(0, this.#cooldownMs - elapsed)
  }

  getObservability() {
    return { suppressed_total: this.#suppressed, executed_total: this.#executed, circuit_open_until: 0 }
  }
}
