import type { ToolCallBlock } from "../protocol/messages.ts"
import type { ToolCall } from "../protocol/run-events.ts"
import { findTool } from "./index.ts"
import { namedPath } from "./paths.ts"

/** Describes a call for the user, live and in a replay. */
export function describeCall({ id, name, arguments: input, asText }: ToolCallBlock, cwd: string): ToolCall {
  const tool = findTool(name)
  const parsed = tool?.input.safeParse(input)
  const about = tool && parsed?.success ? tool.title(parsed.data) : "?"
  const paths = tool && parsed?.success ? (tool.paths?.(parsed.data) ?? []) : []
  const locations = paths.map(path => namedPath(path, cwd))
  const kind = tool?.kind ?? "other"
  return { toolCallId: id, name, title: `${name}: ${about}`, kind, input, locations, asText }
}

/** Whether the user sees a tool's calls as such. Tools without a kind show what they do in another way. */
export function isShownAsCall(name: string) {
  const tool = findTool(name)
  return !tool || tool.kind !== undefined
}
