import type { Methods } from "../server/methods.ts"
import type { Tool } from "../tools/tool.ts"

/** Something that the program can do, in one object. `features/index.ts` lists them all. */
export type Feature = {
  name: string
  /** Calls that the application can make, by name. */
  methods?: Methods
  /** What the agents can use. */
  tools?: Tool[]
  /** Words of the command line; the answer is the exit code. */
  commands?: Record<string, (args: string[]) => Promise<number> | number>
  /** Runs once the port is open and before the program says that it is ready. */
  start?: () => Promise<void> | void
  /** Has about two seconds before the program ends. */
  stop?: () => Promise<void> | void
}
