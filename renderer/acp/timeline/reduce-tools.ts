import { acpToolContentsToParts, acpToolContentToPart } from "./content-parts.ts"
import type { TimelineDraft } from "./draft.ts"
import { removeTextToolCall } from "./text-tool-call.ts"
import { asList, asRecord, asText } from "./typed-fields.ts"
import type { AcpMessagePart, AcpToolCallItem, AcpToolStatus } from "./types.ts"

type Update = Record<string, unknown>

const statuses = new Map<unknown, AcpToolStatus>([
  ["in_progress", "running"],
  ["completed", "completed"],
  ["failed", "failed"],
])

/** Adds or updates a tool call. Fields that the update lacks stay as they are. */
export function setToolCall(draft: TimelineDraft, update: Update, historical: boolean): void {
  const toolCallId = asText(update.toolCallId)
  if (!toolCallId) return
  const known = toolCallOf(draft, toolCallId, "pending")
  const carries = (field: string) => Object.hasOwn(update, field)
  const context = { role: "assistant", messageId: known.id, segmentIndex: 0, blockIndex: 0 } as const
  const title = asText(update.title) ?? known.title
  const said = draft.lastItem
  // The gateway ends the title with ": ?" if the tool can't read the arguments. The call may be just an example that
  // the user asked for, so its text stays: the card doesn't show it.
  const isReadable = !title.endsWith(": ?")
  if (said && isReadable && !draft.item(known.id))
    draft.put(removeTextToolCall(said, title.split(":", 1)[0]!))
  draft.closeSegments()
  draft.put({
    ...known,
    title,
    ...(carries("kind") && { toolKind: asText(update.kind) }),
    ...(carries("status") && { status: statuses.get(update.status) ?? "pending" }),
    ...(carries("rawInput") && { input: update.rawInput }),
    ...(carries("rawOutput") && { output: update.rawOutput }),
    ...(carries("content") && { outputParts: acpToolContentsToParts(update.content, context) }),
    ...(carries("locations") && { locations: asList(update.locations) }),
    ...(typeof update.error === "string" && { error: update.error }),
    historical: known.historical || historical,
  })
}

/** Appends a chunk to a running tool's output. */
export function addToolContent(draft: TimelineDraft, update: Update, historical: boolean): void {
  const toolCallId = asText(update.toolCallId)
  if (!toolCallId) return
  const known = toolCallOf(draft, toolCallId, "running")
  const blockIndex = known.outputParts.length
  const part: AcpMessagePart = asRecord(update.content)
    ? acpToolContentToPart(update.content, {
        role: "assistant",
        messageId: known.id,
        segmentIndex: 0,
        blockIndex,
      })
    : { kind: "error", message: "Unsupported ACP tool content chunk" }
  draft.closeSegments()
  draft.put({
    ...known,
    outputParts: [...known.outputParts, part],
    historical: known.historical || historical,
  })
}

function toolCallOf(draft: TimelineDraft, toolCallId: string, status: AcpToolStatus): AcpToolCallItem {
  const id = `tool:${toolCallId}`
  const known = draft.item(id)
  if (known?.kind === "tool-call") return known
  return {
    kind: "tool-call",
    id,
    toolCallId,
    title: toolCallId,
    status,
    outputParts: [],
    locations: [],
    historical: false,
  }
}
