import type { ToolContext } from "../tools/tool.ts"

/** Returns the context for a tool that a test calls directly, without a run. */
export const toolContext = (cwd: string): ToolContext => ({
  run: { runId: "run", sessionKey: "agent:main:session-1", origin: "acp", promptIsOpen: () => true },
  callId: "call",
  cwd,
  signal: new AbortController().signal,
  showOutput() {},
  showPlan() {},
  showApproval() {},
  knownVersion: () => undefined,
  mayChange: () => true,
})
