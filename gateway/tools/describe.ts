import type { ToolCallBlock } from "../protocol/messages.ts"
import type { ToolCall } from "../protocol/run-events.ts"
import { findTool } from "./index.ts"
import { resolvePath } from "./paths.ts"

/** How a call is shown to the user, live and in a replay; nothing for tools that show themselves otherwise. */
export function describeCall({ id, name, arguments: input }: ToolCallBlock, cwd: string): ToolCall | undefined {
  const tool = findTool(name)
  if (tool && !tool.kind) return undefined
  const parsed = tool?.input.safeParse(input)
  return {
    toolCallId: id,
    name,
    title: `${name}: ${parsed?.success ? tool!.title(parsed.data) : ""}`,
    kind: tool?.kind ?? "other",
    input,
    locations: parsed?.success ? (tool!.paths?.(parsed.data) ?? []).map(path => resolvePath(path, cwd)) : [],
  }
}
