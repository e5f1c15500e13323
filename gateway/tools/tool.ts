import type { z } from "zod"
import type { ImageBlock, TextBlock } from "../protocol/messages.ts"
import type { ApprovalStatus, PlanEntry, RunInfo, RunOrigin, ToolKind } from "../protocol/run-events.ts"

export type ToolContext = {
  /** The run that makes the call. */
  run: RunInfo
  callId: string
  /** The session's folder: relative paths begin here. */
  cwd: string
  signal: AbortSignal
  /** Shows the end of the output so far, in place of what was shown before. */
  showOutput(text: string): void
  showPlan(entries: PlanEntry[]): void
  /** Reports that the call waits for a permission that it has requested itself, and then the decision. */
  showApproval(status: ApprovalStatus): void
  /**
   * Returns the version (`versionOf`) in which this session last saw the whole file. Returns "" if it saw only a part,
   * undefined if it saw nothing, and an outdated version if somebody else has changed the file since.
   */
  knownVersion(path: string): string | undefined
  /**
   * Whether a path still leads to one of the files that the call may change. To be asked right before each change: in a
   * shared folder, a colleague can put a link in the place of a file or folder at any time (a race).
   */
  mayChange(path: string): boolean
}

export type ToolResult = {
  content: (TextBlock | ImageBlock)[]
  isError?: boolean
  details?: Record<string, unknown>
}

/** How many files a call added, modified and deleted. */
export type FileCounts = { added: number; modified: number; deleted: number }

/** Returns the result of a tool that has changed files. */
export const changedFiles = (
  text: string,
  counts: Partial<FileCounts>,
  details: Record<string, unknown>,
): ToolResult => ({
  content: [{ type: "text", text }],
  details: { added: 0, modified: 0, deleted: 0, ...counts, ...details },
})

/** `run` returns a text or a result. If it throws, the error becomes the result. */
export type Tool<Input = unknown> = {
  name: string
  description: string
  input: z.ZodType<Input>
  /** Undefined if calls aren't shown as such: the tool shows what it does in another way. */
  kind?: ToolKind
  /** What follows "<name>: " in the title of a call. */
  title(input: Input): string
  /** The paths that a call reads or changes, as the model wrote them. */
  paths?(input: Input): string[]
  /** The origins of the runs that may use the tool. Undefined for all. */
  origins?: RunOrigin[]
  /** Whether the settings have what the tool needs. Undefined if it needs nothing. */
  isOffered?(): boolean
  /**
   * Whether calls change their `paths`. Outside the session's folder, that needs permission. The chat's list of changed
   * files doesn't depend on this, but on `changesOfTool` in the page.
   */
  writes?: boolean
  /**
   * Whether calls need permission, which the user can give for the rest of a chat. Commands that only read need none.
   * Where nobody can be asked, as in a scheduled task, the settings decide whether calls run. Only a call that changes
   * `paths` can need permission each time: see `check`.
   */
  dangerous?: boolean
  /**
   * Called before the user is asked for permission. Throws if the call mustn't run in any case. Returns the reason if a
   * call that changes `paths` needs permission each time.
   */
  check?(input: Input, context: ToolContext): string | undefined
  run(input: Input, context: ToolContext): Promise<ToolResult | string>
}

/** Types the functions of a tool with its own input. */
export const defineTool = <Input>(tool: Tool<Input>) => tool as Tool
