import type { Parts } from "../startup/parts.ts"
import type { ShutdownTask } from "./tasks.ts"

export const acpChildShutdownTask = ({ chat }: Partial<Parts>): ShutdownTask => ({
  name: "ACP process",
  stop: () => chat?.runtime.close(),
  forceStop: () => chat?.runtime.kill(),
})
