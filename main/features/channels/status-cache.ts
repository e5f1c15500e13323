import type { ChannelsStatus } from "./channels-status.ts"

const freshForMs = 120_000

/** Epoch milliseconds. */
export interface ChannelsStatusTimes {
  lastChannelsStatusOkAt?: number
  lastChannelsStatusFailureAt?: number
  channelsStatusSnapshotAt?: number
}

/**
 * Caches the gateway's last report on the channels. It is used while the gateway doesn't respond, for up to two
 * minutes.
 */
class ChannelsStatusCache {
  #snapshot: ChannelsStatus | undefined
  #succeededAt: number | undefined
  #failedAt: number | undefined

  recordSuccess(snapshot: ChannelsStatus, now = Date.now()) {
    this.#snapshot = snapshot
    this.#succeededAt = now
  }

  recordFailure(now = Date.now()) {
    this.#failedAt = now
  }

  getFresh(now = Date.now()): ChannelsStatus | undefined {
    return now - (this.#succeededAt ?? 0) <= freshForMs ? this.#snapshot : undefined
  }

  getTimes(): ChannelsStatusTimes {
    return {
      lastChannelsStatusOkAt: this.#succeededAt,
      lastChannelsStatusFailureAt: this.#failedAt,
      channelsStatusSnapshotAt: this.#succeededAt,
    }
  }
}

export const channelsStatusCache = new ChannelsStatusCache()

export const getChannelsStatusDiagnostics = () => channelsStatusCache.getTimes()
