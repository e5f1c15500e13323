import { fileBaseName } from "../../files/file-types.ts"
import { resolveToolFilePath, toolFilePath, writingToolKind } from "../../files/writing-tools.ts"
import { extractToolCalls } from "../message-text/tool-calls.ts"
import type { AttachedFile, ChatMessage } from "../types.ts"
import { newFile } from "./attached-files.ts"
import { mimeTypeFromFileName } from "./mime-types.ts"
import { toolArguments } from "./tool-arguments.ts"

export interface FileWriteCall {
  toolCallId: string
  toolName: string
  filePath: string
}

export function fileWriteCallFromArgs(
  toolCallId: unknown,
  toolName: unknown,
  input: unknown,
): FileWriteCall | undefined {
  if (typeof toolCallId !== "string" || !toolCallId || typeof toolName !== "string") return undefined
  const filePath = writingToolKind(toolName) && toolFilePath(toolArguments(input))
  return filePath ? { toolCallId, toolName, filePath } : undefined
}

export function collectFileWriteCalls(
  message: ChatMessage,
  calls: Map<string, FileWriteCall> = new Map(),
): Map<string, FileWriteCall> {
  for (const { id, name, input } of extractToolCalls(message)) {
    const call = fileWriteCallFromArgs(id, name, input)
    if (call) calls.set(id, call)
  }
  return calls
}

export const findFileWriteCall = (message: ChatMessage, toolCallId: string): FileWriteCall | undefined =>
  collectFileWriteCalls(message).get(toolCallId)

/** Returns the attachment for the file that a call has written, or null if there is none. */
export function fileWriteAttachment(
  call: FileWriteCall | undefined,
  result: Pick<ChatMessage, "isError">,
  workspacePath?: string,
): AttachedFile | null {
  if (!call || result.isError === true) return null
  const filePath = resolveToolFilePath(call.filePath, workspacePath)
  const file = newFile(fileBaseName(filePath), mimeTypeFromFileName(filePath))
  return { ...file, filePath, source: "tool-result", userVisible: true }
}
