import type { Parts } from "../startup/parts.ts"
import { acpChildShutdownTask } from "./acp-child.ts"
import { gatewayShutdownTask } from "./gateway.ts"

export interface ShutdownTask {
  /** As the log shall call it, for example "gatewayManager.stop()". */
  name: string
  stop(): void | Promise<void>
  /** The hard way, when `stop` failed or took too long. Has ended its processes (SIGKILL) when it resolves. */
  forceStop?(): void | Promise<void>
}

/** Everything that must be ended before the application may be, all at the same time. One entry each. */
export function shutdownTasks(parts: Parts): ShutdownTask[] {
  return [gatewayShutdownTask(parts), acpChildShutdownTask(parts)]
}
