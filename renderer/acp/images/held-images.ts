import { getSession, isShownAndLoaded } from "../session/session-store.ts"
import { projectImageGenerationCompletion } from "./add-images.ts"
import { type ImageGenerationEvidence, imageGenerationEvidenceKey } from "./evidence/evidence.ts"
import { namedTaskId, sessionOfTask } from "./image-tasks.ts"

/** Evidence for chats that aren't shown, by session key and evidence key. */
const held = new Map<string, Map<string, ImageGenerationEvidence>>()

/** Adds an image to its chat, immediately or as soon as that is shown. */
export async function addImageWhenShown(
  evidence: ImageGenerationEvidence,
  sessionKey = sessionOf(evidence),
): Promise<void> {
  const { generation, activeSessionKey } = getSession()
  const key = sessionKey ?? activeSessionKey ?? ""
  if (!isShownAndLoaded(key, generation)) {
    const others = held.get(key) ?? new Map()
    held.set(key, others.set(imageGenerationEvidenceKey(evidence), evidence))
    return
  }
  const isOver = await projectImageGenerationCompletion(evidence)
  // The user has left the chat meanwhile, or its generation has changed.
  if (!isOver) await addImageWhenShown(evidence, key)
}

function sessionOf(evidence: ImageGenerationEvidence): string | undefined {
  const taskId = namedTaskId(evidence)
  return (taskId && sessionOfTask(taskId)) || evidence.sessionKey
}

export function takeHeldImages(sessionKey: string): ImageGenerationEvidence[] {
  const found = [...(held.get(sessionKey)?.values() ?? [])]
  held.delete(sessionKey)
  return found
}
