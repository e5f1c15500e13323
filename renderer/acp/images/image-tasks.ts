import { imageTaskIdFromSessionKey } from "../../chat-state/image-task-ids.ts"
import type { ImageGenerationEvidence, ImageGenerationStart } from "./evidence/evidence.ts"

export interface ImageTask {
  taskId: string
  toolCallId?: string
  /** Milliseconds since 1970. */
  startedAt: number
  /** Whether the start was replayed when the chat was loaded. */
  isReplayed: boolean
}

/**
 * Milliseconds. Generating an image takes at most three minutes. Later images belong to a task only if they name it.
 */
const freshMs = 195_000

/** By session key. The tasks are in the order of their starts. */
const tasksBySession = new Map<string, ImageTask[]>()

export const tasksOf = (sessionKey: string): readonly ImageTask[] => tasksBySession.get(sessionKey) ?? []

export const forgetTasks = (sessionKey: string) => void tasksBySession.delete(sessionKey)

/** Records the start of a task. Returns false if the task is already known. */
export function noteTask(start: ImageGenerationStart, isReplayed: boolean): boolean {
  const { sessionKey, taskId, toolCallId } = start
  const tasks = tasksOf(sessionKey)
  if (tasks.some(task => task.taskId === taskId)) return false
  tasksBySession.set(sessionKey, [...tasks, { taskId, toolCallId, startedAt: Date.now(), isReplayed }])
  return true
}

export const namedTaskId = ({ taskId, sessionKey }: ImageGenerationEvidence) =>
  taskId ?? imageTaskIdFromSessionKey(sessionKey)

/** Returns the key of the chat that started the task. */
export function sessionOfTask(taskId: string): string | undefined {
  for (const [sessionKey, tasks] of tasksBySession) {
    if (tasks.some(task => task.taskId === taskId)) return sessionKey
  }
}

/**
 * Returns the task that the evidence names by its id or its tool call. If it names none, returns the latest task,
 * unless that is too old. Replayed evidence only fits a replayed task, and live evidence a live one.
 */
export function findTask(sessionKey: string, evidence: ImageGenerationEvidence): ImageTask | undefined {
  const tasks = tasksOf(sessionKey)
  const taskId = namedTaskId(evidence)
  if (taskId) return tasks.find(task => task.taskId === taskId)
  const { toolCallId } = evidence
  const called = toolCallId && tasks.find(task => task.toolCallId === toolCallId)
  if (called) return called
  const { historical: isReplayed = false } = evidence
  return tasks.findLast(task => task.isReplayed === isReplayed && Date.now() - task.startedAt <= freshMs)
}
