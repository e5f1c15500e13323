import { nonBlankText } from "../../../chat-state/message-text/message-content.ts"
import { asList, asRecord } from "../typed-fields.ts"
import type { AcpToolCallItem } from "../types.ts"
import { type PatchFragment, type PatchHunk, parseApplyPatch } from "./apply-patch.ts"
import type { FileAction } from "./types.ts"
import { toWorkspaceRelativePath, type WorkspacePathContext } from "./workspace-paths.ts"

/** A change to a file, not yet assigned to a turn. */
export interface FileChange {
  relativePath: string
  action: FileAction
  fragments: readonly PatchFragment[]
}

type Input = Record<string, unknown>
type Tool = (
  input: Input,
  toRelativePath: (path: string) => string | undefined,
  output: Input,
) => FileChange[]

const tools: Record<string, Tool> = {
  write(input, toRelativePath, { modified, before }) {
    const fragments = fragmentOf({ oldText: modified ? before : "", newText: input.content })
    return changeOf(toRelativePath(pathOf(input)), modified ? "modified" : "created", fragments)
  },
  edit: (input, toRelativePath) =>
    changeOf(toRelativePath(pathOf(input)), "modified", [...asList(input.edits), input].flatMap(fragmentOf)),
  apply_patch: ({ input: patch }, toRelativePath, { before }) =>
    (typeof patch === "string" ? (parseApplyPatch(patch) ?? []) : []).flatMap(hunk =>
      changesOfHunk(hunk, toRelativePath, asRecord(before) ?? {}),
    ),
}

/** Returns the tool's name, which starts the title, as in "edit: notes.md". */
export const toolNameOf = ({ title }: AcpToolCallItem) =>
  title.includes(":") ? title.slice(0, title.indexOf(":")).trim().toLowerCase() : ""

export const canChangeFiles = (item: AcpToolCallItem) => Object.hasOwn(tools, toolNameOf(item))

/** Returns the changes that a finished tool call made to the workspace's files. */
export function changesOfTool(item: AcpToolCallItem, context: WorkspacePathContext): FileChange[] {
  const input = asRecord(item.input)
  if (!input || !canChangeFiles(item)) return []
  const toRelativePath = (path: string) => toWorkspaceRelativePath(path, context)
  return tools[toolNameOf(item)]!(input, toRelativePath, asRecord(item.output) ?? {})
}

/**
 * Returns what a call writes into files or a skill: a whole text, a patch, or the lines that it removes and adds. The
 * user reads this before allowing the call.
 */
export function writtenText(item: AcpToolCallItem): string | undefined {
  const { content, input: patch, edits } = asRecord(item.input) ?? {}
  const marked = (text: string, mark: string) =>
    text ? text.replace(/\n$/, "").replace(/^/gm, `${mark} `) : []
  const lines = [...asList(edits), item.input]
    .flatMap(fragmentOf)
    .map(({ oldText, newText }) => [marked(oldText, "-"), marked(newText, "+")].flat().join("\n"))
  return [content, patch, lines.join("\n\n")].map(nonBlankText).find(text => text !== undefined)
}

const pathOf = ({ path, file_path, filePath, file }: Input) =>
  [path, file_path, filePath, file].map(nonBlankText).find(value => value !== undefined) ?? ""

const changeOf = (
  relativePath: string | undefined,
  action: FileAction,
  fragments: readonly PatchFragment[] = [],
): FileChange[] => (relativePath ? [{ relativePath, action, fragments }] : [])

function fragmentOf(edit: unknown): PatchFragment[] {
  const { oldText, newText } = asRecord(edit) ?? {}
  return typeof oldText === "string" && typeof newText === "string" ? [{ oldText, newText }] : []
}

/** `before` has the old contents of files that the patch deletes and adds again: those count as modified. */
function changesOfHunk(hunk: PatchHunk, toRelativePath: Parameters<Tool>[1], before: Input): FileChange[] {
  const path = toRelativePath(hunk.path)
  const isReplaced = Object.hasOwn(before, hunk.path)
  if (hunk.kind === "add")
    return isReplaced
      ? changeOf(path, "modified", fragmentOf({ oldText: before[hunk.path], newText: hunk.contents }))
      : changeOf(path, "created", [{ oldText: "", newText: hunk.contents }])
  if (hunk.kind === "delete") return isReplaced ? [] : changeOf(path, "deleted")
  const target = hunk.movePath ? toRelativePath(hunk.movePath) : path
  if (!path || !target) return []
  if (target === path) return changeOf(path, "modified", hunk.chunks)
  return [...changeOf(path, "deleted"), ...changeOf(target, "created", hunk.chunks)]
}
