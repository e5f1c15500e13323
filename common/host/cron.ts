/** When a task runs: by a cron expression with an optional time zone, at an interval, or once. */
export type CronSchedule =
  | { kind: "cron"; expr: string; tz?: string }
  | { kind: "every"; everyMs: number; anchorMs?: number }
  | { kind: "at"; at: string }

/** Where the result goes: "none" shows it only in the application, "announce" also sends it to a messenger. */
export interface CronDelivery {
  mode: "none" | "announce"
  /** The channel type, which is the application's name for it. */
  channel?: string
  to?: string
  accountId?: string
}

/** A scheduled task. Times are ISO texts. */
export interface CronJobView {
  id: string
  name: string
  enabled: boolean
  message: string
  /** A text is a cron expression. */
  schedule: CronSchedule | string
  delivery: CronDelivery
  target?: { channelType: string; channelId: string; channelName: string; recipient?: string }
  createdAt?: string
  updatedAt?: string
  lastRun?: { time: string; success: boolean; error?: string; duration?: number }
  nextRun?: string
  agentId: string
  /** Set if the gateway didn't respond, and the task was read from its file. */
  _fromFallback?: true
}

/** The fields of a task that the user can edit. */
export interface CronJobInput {
  name: string
  message: string
  /** A cron expression. */
  schedule: string
  delivery: CronDelivery
  enabled: boolean
  agentId?: string
}

export interface CronHistoryMessage {
  id: string
  role: "system" | "assistant"
  content: string
  timestamp: number
  isError?: true
}

export interface CronActions {
  list(): CronJobView[]
  create(payload: CronJobInput): CronJobView
  /** Changes only the fields that `input` has. */
  update(payload: { id: string; input: Partial<CronJobInput> }): CronJobView
  /** `delete`, `toggle` and `trigger` return the gateway's response. */
  delete(payload: { id: string }): unknown
  toggle(payload: { id: string; enabled: boolean }): unknown
  /** Resolves when the run has started. */
  trigger(payload: { id: string }): unknown
  /** Returns the latest messages of a task's chat, 200 at most. */
  sessionHistory(payload: {
    sessionKey: string
    limit?: number
  }): { messages: CronHistoryMessage[] } | { success: false; error: string }
  deliveryTargets(): { success: true; targets: [] }
}
