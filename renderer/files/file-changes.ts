import { parseApplyPatch } from "../acp/timeline/file-activity/apply-patch.ts"
import type { ChatMessage, FileBaseline } from "../chat-state/types.ts"
import { diffOfPassages, diffOfWholeFile } from "./diff-source.ts"
import { fileBaseName, fileTypeFields, isTextDiffable } from "./file-types.ts"
import { countLineChanges, type LineChanges } from "./line-changes.ts"
import type { PreviewFile } from "./preview-file.ts"
import { editsOf, writtenText } from "./tool-input.ts"
import { isReadingTool, toolFilePath, writingToolKind } from "./writing-tools.ts"

type BaselineLookup = (path: string) => FileBaseline | undefined

interface ToolCall {
  name: string
  input: Record<string, unknown>
}

/**
 * Returns the files that the tools of one turn have touched, the last one at the end. The turn begins after the user's
 * message at `triggerIndex`, and ends with the message at `segmentEnd`.
 */
export function collectFileChanges(
  messages: readonly ChatMessage[],
  triggerIndex: number,
  segmentEnd: number,
  baselineOf?: BaselineLookup,
  workspacePath?: string,
): PreviewFile[] {
  const files = new Map<string, PreviewFile>()
  const first = Math.max(0, triggerIndex + 1)
  for (const [offset, message] of messages.slice(first, Math.max(first, segmentEnd + 1)).entries()) {
    for (const { name, input } of toolCallsOf(message)) {
      const path = toolFilePath(input, workspacePath)
      const file = path && changedFile(path, name, input, files.get(path), baselineOf)
      if (file) files.set(path, { ...file, lastSeenIndex: first + offset })
    }
  }
  return [...files.values()].sort((one, other) => one.lastSeenIndex! - other.lastSeenIndex!)
}

/** Leaves out calls that have changed nothing: failed ones, and those that only read. */
function toolCallsOf({ role, content, _failedCalls = [] }: ChatMessage): ToolCall[] {
  if (role !== "assistant" || !Array.isArray(content)) return []
  return content.flatMap(({ type, id, name, input, arguments: args }) => {
    const isCall = (type === "tool_use" || type === "toolCall") && typeof name === "string" && name !== ""
    if (!isCall || isReadingTool(name) || _failedCalls.includes(id as string)) return []
    const given = input ?? args
    if (typeof given !== "object" || given === null) return []
    const call = { name, input: given as Record<string, unknown> }
    return name === "apply_patch" ? callsOfPatch(call.input.input) : [call]
  })
}

/** Returns the calls that would change the same files one by one. */
const callsOfPatch = (patch: unknown): ToolCall[] =>
  (parseApplyPatch(String(patch)) ?? []).flatMap(hunk => {
    if (hunk.kind === "delete") return []
    return hunk.kind === "add"
      ? { name: "write", input: { path: hunk.path, content: hunk.contents } }
      : { name: "edit", input: { path: hunk.movePath ?? hunk.path, edits: hunk.chunks } }
  })

function changedFile(
  path: string,
  tool: string,
  input: Record<string, unknown>,
  before: PreviewFile | undefined,
  baselineOf: BaselineLookup | undefined,
): PreviewFile | undefined {
  const file = { filePath: path, fileName: fileBaseName(path), ...fileTypeFields(path) }
  switch (writingToolKind(tool)) {
    case "write": {
      const baseline = baselineOf?.(path)
      const isNew = baseline ? baseline.status === "missing" : !before
      const action = before?.action === "created" || isNew ? "created" : "modified"
      return { ...file, action, fullContent: writtenText(input), baseline }
    }
    case "edit": {
      const edits = [...(before?.edits ?? []), ...editsOf(input)]
      const { fullContent, baseline } = before ?? {}
      return { ...file, action: "modified", fullContent, baseline, edits }
    }
    default:
      // An unknown tool can call anything a path, so the name must at least have an extension.
      return /\.[a-z0-9]{1,8}$/i.test(file.fileName) ? (before ?? { ...file, action: "modified" }) : undefined
  }
}

/** Returns undefined if the file isn't text, or if its earlier content is unknown. */
export function computeDiffStats(file: PreviewFile): LineChanges | undefined {
  if (!isTextDiffable(file)) return undefined
  const diff = file.edits?.length ? diffOfPassages(file.edits) : diffOfWholeFile(file)
  return diff && countLineChanges(diff.original ?? "", diff.modified)
}
