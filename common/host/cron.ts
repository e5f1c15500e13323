/** When a task runs: a cron expression with an optional time zone, every so many milliseconds, or once. */
export type CronSchedule =
  | { kind: "cron"; expr: string; tz?: string }
  | { kind: "every"; everyMs: number; anchorMs?: number }
  | { kind: "at"; at: string }

/** Where the result goes: "none" keeps it in the application, "announce" sends it to a messenger too. */
export interface CronDelivery {
  mode: "none" | "announce"
  /** The page's name of the channel. */
  channel?: string
  to?: string
  accountId?: string
}

/** A scheduled task, as the page shows it. Times are ISO texts. */
export interface CronJobView {
  id: string
  name: string
  enabled: boolean
  message: string
  /** A bare text is a cron expression. */
  schedule: CronSchedule | string
  delivery: CronDelivery
  target?: { channelType: string; channelId: string; channelName: string; recipient?: string }
  createdAt?: string
  updatedAt?: string
  lastRun?: { time: string; success: boolean; error?: string; duration?: number }
  nextRun?: string
  agentId: string
  /** Read from the gateway's file, since it didn't answer. */
  _fromFallback?: true
}

/** What the user decides about a task. */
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
  /** Changes only what `input` holds. */
  update(payload: { id: string; input: Partial<CronJobInput> }): CronJobView
  /** These three answer what the gateway does. */
  delete(payload: { id: string }): unknown
  toggle(payload: { id: string; enabled: boolean }): unknown
  /** Answers when the run begins. */
  trigger(payload: { id: string }): unknown
  /** What a task has written: its latest messages, at most 200. */
  sessionHistory(payload: {
    sessionKey: string
    limit?: number
  }): { messages: CronHistoryMessage[] } | { success: false; error: string }
  deliveryTargets(): { success: true; targets: [] }
}
