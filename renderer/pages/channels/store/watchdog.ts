const firstDelayMs = 5000
const maxDelayMs = 120_000

interface WatchdogOptions {
  /** Whether the channel still exists, with the status "disconnected" or "error". */
  isLost: (id: string) => boolean
  connect: (id: string) => Promise<void>
}

/**
 * Reconnects lost channels with exponential backoff. Each `schedule` leads to one attempt at most, and `clear` cancels
 * it and resets the delay.
 */
export function createWatchdog({ isLost, connect }: WatchdogOptions) {
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const attempts = new Map<string, number>()

  return {
    schedule: (id: string) => {
      if (timers.has(id)) return
      const attempt = (attempts.get(id) ?? 0) + 1
      const delay = Math.min(firstDelayMs * 2 ** (attempt - 1), maxDelayMs)
      console.info(`[Watchdog] Scheduling auto-reconnect for ${id} in ${delay}ms (attempt ${attempt})`)
      const reconnect = () => {
        timers.delete(id)
        if (!isLost(id)) return
        attempts.set(id, attempt)
        console.info(`[Watchdog] Executing auto-reconnect for ${id} (attempt ${attempt})`)
        connect(id).catch(() => {})
      }
      timers.set(id, setTimeout(reconnect, delay))
    },
    clear: (id: string) => {
      clearTimeout(timers.get(id))
      timers.delete(id)
      attempts.delete(id)
    },
  }
}
