import { isReadingTool, resolveToolFilePath } from "../../files/writing-tools.ts"
import { contentBlocks } from "../message-text/message-content.ts"
import { extractToolCalls } from "../message-text/tool-calls.ts"
import type { AttachedFile, ChatMessage } from "../types.ts"
import { attachedFileFromRef } from "./attached-files.ts"
import { mimeTypeFromPath } from "./mime-types.ts"
import { toolArguments } from "./tool-arguments.ts"

const firstPath = (fields: Record<string, unknown>, names: readonly string[]) =>
  names
    .map(name => fields[name])
    .filter(value => typeof value === "string")
    .map(value => value.trim())
    .find(Boolean)

/** Returns the paths among a tool call's arguments, whatever the tool does with them. */
function toolArgumentPaths(input: unknown): string[] {
  const given = toolArguments(input)
  return [
    firstPath(given, ["file_path", "filePath", "path", "file"]),
    ...contentBlocks(given.attachments).map(file =>
      firstPath(file, ["filePath", "file_path", "path", "file"]),
    ),
  ].filter(path => path !== undefined)
}

/** Attaches the files that a message's tool calls name, except those of failed calls and those that were only read. */
export const attachToolArgumentFiles = (
  messages: readonly ChatMessage[],
  workspacePath?: string,
): ChatMessage[] =>
  messages.map(message => {
    if (message.role !== "assistant") return message
    const known = new Set(message._attachedFiles?.map(({ filePath }) => filePath))
    const paths = new Set(
      extractToolCalls(message)
        .filter(({ id, name }) => !isReadingTool(name) && !message._failedCalls?.includes(id))
        .flatMap(({ input }) => toolArgumentPaths(input))
        .map(path => resolveToolFilePath(path, workspacePath)),
    )
    return withFiles(
      message,
      [...paths.difference(known)].map(filePath =>
        attachedFileFromRef({ filePath, mimeType: mimeTypeFromPath(filePath) }, "tool-result"),
      ),
    )
  })

/** Returns the same message if there is nothing to add. */
export const withFiles = (message: ChatMessage, files: readonly AttachedFile[]): ChatMessage =>
  files.length > 0 ? { ...message, _attachedFiles: [...(message._attachedFiles ?? []), ...files] } : message

/** Adds the first path of each of the message's tool calls to `paths`, by the call's id. */
export function collectToolCallFilePaths(
  message: unknown,
  paths: Map<string, string> = new Map(),
): Map<string, string> {
  for (const { id, input } of extractToolCalls(message)) {
    const [path] = toolArgumentPaths(input)
    if (id && path) paths.set(id, path)
  }
  return paths
}

export const toolCallFilePath = (message: unknown, toolCallId: string): string | undefined =>
  collectToolCallFilePaths(message).get(toolCallId)
