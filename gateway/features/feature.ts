import type { RunInfo } from "../protocol/run-events.ts"
import type { Methods } from "../server/methods.ts"
import type { Tool } from "../tools/tool.ts"

/** A run as a feature sees it. */
export type RunScene = RunInfo & { cwd: string }

/** Something that the program can do, in one object. `features/index.ts` lists them all. */
export type Feature = {
  name: string
  /** Calls that the application can make, by name. */
  methods?: Methods
  /** What the agents can use. */
  tools?: Tool[]
  /** What the model is told besides its rules. */
  instructions?: (run: RunScene) => string
  /** What belongs to a prompt of the user, for the model alone: the transcript keeps the words as they are. */
  addition?: (prompt: string, run: RunScene) => string
  /** Variables for the commands that an agent runs. */
  environment?: (run: RunScene) => Record<string, string>
  /** What `doctor` says of the settings, a line each: "channels.telegram: botToken is missing". */
  problems?: () => Promise<string[]> | string[]
  /** Words of the command line; the answer is the exit code. */
  commands?: Record<string, (args: string[]) => Promise<number> | number>
  /** Runs once the port is open and before the program says that it is ready. */
  start?: () => Promise<void> | void
  /** Runs right after that: work for which no client has to wait. */
  ready?: () => Promise<void> | void
  /** Has about two seconds before the program ends. */
  stop?: () => Promise<void> | void
}
