/**
 * The gateway generates each image in a task of its own. The task's messages name `image_generate:<task id>` as their
 * session.
 */

import { contentBlocksText, messageFields } from "./message-text/message-content.ts"

const trimmed = (text: unknown) => (typeof text === "string" ? text.trim() : "")

const id = "([\\da-f-]{36})"

const startPattern = new RegExp(`Background task started for image generation \\(${id}\\)`, "i")

export const startedTaskId = (text: string): string | undefined => startPattern.exec(text)?.[1]

const keyPattern = new RegExp(`(?:^|:)image_generate:${id}(?=:|$)`, "i")
const sessionKeyPattern = new RegExp(`^image_generate:${id}(?=:|$)`, "i")

/** Finds the id in a key or run id, even behind a prefix, as in `agent:main:image_generate:<task id>`. */
export const imageTaskIdFromKey = (text: unknown): string | undefined => keyPattern.exec(trimmed(text))?.[1]

/** Finds the id only in a key without a prefix. */
export const imageTaskIdFromSessionKey = (text: unknown): string | undefined =>
  sessionKeyPattern.exec(trimmed(text))?.[1]

/**
 * The gateway's message to the agent that a task has ended. The image, or the reason of the failure, follows in the
 * next message.
 */
export interface TaskNotice {
  taskId: string
  hasFailed: boolean
}

export function readTaskNotice(message: { provenance?: unknown; content?: unknown }): TaskNotice | undefined {
  const text = contentBlocksText(message.content)
  const taskId = taskIdOfProvenance(messageFields(message.provenance)) ?? taskIdOfFirstLine(text)
  return taskId ? { taskId, hasFailed: /^status:\s*(?:failed|error)/im.test(text) } : undefined
}

function taskIdOfProvenance({ kind, sourceTool, sourceSessionKey }: Record<string, unknown>) {
  const isFromTask =
    trimmed(kind).toLowerCase() === "inter_session" && trimmed(sourceTool).toLowerCase() === "image_generate"
  return isFromTask ? imageTaskIdFromKey(sourceSessionKey) : undefined
}

const firstLine =
  /^\[Inter-session message\].*?\bsourceSession=(image_generate:\S+).*\bsourceTool=image_generate/i
const taskIdOfFirstLine = (text: string) => imageTaskIdFromKey(firstLine.exec(text)?.[1])
