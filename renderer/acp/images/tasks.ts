import { imageTaskIdFromSessionKey } from "../../chat-state/image-task-ids.ts"
import type { ImageGenerationEvidence, ImageGenerationStart } from "./evidence/evidence.ts"

export interface ImageTask {
  taskId: string
  toolCallId?: string
  startedAt: number
  /** Its start was told again when the chat was opened. */
  isReplayed: boolean
}

/** A picture takes at most three minutes. Later ones belong to a task only when they name it. */
const freshMs = 195_000

/** By session key, in the order of their starts. */
const sessions = new Map<string, ImageTask[]>()

export const tasksOf = (sessionKey: string): readonly ImageTask[] => sessions.get(sessionKey) ?? []

export const forgetTasks = (sessionKey: string) => void sessions.delete(sessionKey)

/** False for a task that is known already. */
export function noteTask(start: ImageGenerationStart, isReplayed: boolean): boolean {
  const { sessionKey, taskId, toolCallId } = start
  const tasks = tasksOf(sessionKey)
  if (tasks.some(task => task.taskId === taskId)) return false
  sessions.set(sessionKey, [...tasks, { taskId, toolCallId, startedAt: Date.now(), isReplayed }])
  return true
}

export const namedTaskId = ({ taskId, sessionKey }: ImageGenerationEvidence) =>
  taskId ?? imageTaskIdFromSessionKey(sessionKey)

/** The chat whose task the evidence names. */
export function sessionOfTask(taskId: string): string | undefined {
  for (const [sessionKey, tasks] of sessions) {
    if (tasks.some(task => task.taskId === taskId)) return sessionKey
  }
}

/** The task of this chat that the evidence is about. */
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
