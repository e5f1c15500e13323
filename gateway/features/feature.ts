import type { RunInfo } from "../protocol/run-events.ts"
import type { Methods } from "../server/methods.ts"
import type { Tool } from "../tools/tool.ts"

/** The run for which a feature is called. */
export type RunContext = RunInfo & { cwd: string }

/** Something that the gateway can do, in one object. All of them are in `features`. */
export type Feature = {
  name: string
  /** Methods that clients can call, by name. */
  methods?: Methods
  tools?: Tool[]
  /** Returns a part of the system prompt. */
  instructions?: (run: RunContext) => string
  /**
   * Returns text that is added to a user's message in requests to the model. The transcript keeps the message
   * unchanged.
   */
  promptAddition?: (prompt: string, run: RunContext) => string
  /** Returns environment variables for the commands that an agent runs. */
  environment?: (run: RunContext) => Record<string, string>
  /** Returns the problems that `doctor` reports, one per line: "channels.telegram: botToken is missing". */
  problems?: () => Promise<string[]> | string[]
  /** Runs once the port is open, before the gateway reports that it is ready. */
  start?: () => Promise<void> | void
  /** Runs right after that, for work for which clients need not wait. */
  ready?: () => Promise<void> | void
  /** Has about two seconds before the gateway ends. */
  stop?: () => Promise<void> | void
}
