import type { z } from "zod"
import type { ImageBlock, TextBlock } from "../protocol/messages.ts"
import type { ApprovalStatus, PlanEntry, RunInfo, RunOrigin, ToolKind } from "../protocol/run-events.ts"

export type ToolContext = {
  /** The run that calls, with its session and who started it. */
  run: RunInfo
  callId: string
  /** The session's folder: relative paths begin here. */
  cwd: string
  signal: AbortSignal
  /** Shows the end of what was printed so far, in place of what was shown before. */
  showOutput(text: string): void
  showPlan(entries: PlanEntry[]): void
  /** That the call waits for a word of the user which it asks for itself, and how that ended. */
  showApproval(status: ApprovalStatus): void
  /**
   * The version (`versionOf`) in which this session last saw all of a file. Empty when it has seen only a part, and
   * nothing when it has not even seen that.
   */
  knownVersion(path: string): string | undefined
}

export type ToolResult = {
  content: (TextBlock | ImageBlock)[]
  isError?: boolean
  details?: Record<string, unknown>
}

/** How many files a call added, modified and deleted. */
export type FileCounts = { added: number; modified: number; deleted: number }

/** The answer of a tool that changes files. */
export const changedFiles = (
  text: string,
  counts: Partial<FileCounts>,
  details: Record<string, unknown>,
): ToolResult => ({
  content: [{ type: "text", text }],
  details: { added: 0, modified: 0, deleted: 0, ...counts, ...details },
})

/** A tool answers a text or a result; what it throws becomes its error result. */
export type Tool<Input = unknown> = {
  name: string
  description: string
  input: z.ZodType<Input>
  /** Without a kind the call is not shown as one: it shows itself in another way. */
  kind?: ToolKind
  /** What stands behind "<name>: " in the title. */
  title(input: Input): string
  /** The paths that a call reads or changes, as the model wrote them. */
  paths?(input: Input): string[]
  /** Whose runs may use it; all when absent. */
  origins?: RunOrigin[]
  /** Whether the settings have what it needs; always when absent. */
  isOffered?(): boolean
  /**
   * Whether `paths` are changed; outside the session's folder that needs the user's word. What the chat lists as
   * changed files comes from `renderer/acp/timeline/file-activity/tool-changes.ts`.
   */
  writes?: boolean
  /**
   * Needs the user's word, which can be given for the rest of a chat. Where nobody can be asked, as in a task, it runs
   * without when the settings let commands run. Only a call that changes `paths` can ask each time: see `check`.
   */
  dangerous?: boolean
  /**
   * Called before the user is asked anything: throws when the call is not to run in any case. The answer says why a
   * call that changes `paths` needs the user's word each time.
   */
  check?(input: Input, context: ToolContext): string | undefined
  run(input: Input, context: ToolContext): Promise<ToolResult | string>
}

/** Lets each tool be written with the type of its own input. */
export const defineTool = <Input>(tool: Tool<Input>) => tool as Tool
