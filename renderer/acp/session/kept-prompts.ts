import { historyLoaders } from "../../chat-state/history-loaders.ts"
import { readLasting, writeLasting } from "../../core/lasting-storage.ts"
import { viewOfPrompts } from "./prompt-view.ts"
import { getSession, setSession } from "./state.ts"
import type { KeptPrompt, SentPrompt } from "./types.ts"

/**
 * Every prompt from the moment it is given until the chat's transcript has its answer. All that the page knows of its
 * way stands here and nowhere else. The composer has let go of it, so it also outlives the page.
 */

const storageKey = "kept-prompts"

/** By message id, the oldest first. */
const prompts = new Map<string, KeptPrompt>()
export const keptPrompts: ReadonlyMap<string, KeptPrompt> = prompts

/** What an earlier page has left is there when this settles. */
export const promptsRead: Promise<void> = readPrompts()

export const promptsOf = (sessionKey: string) =>
  [...prompts.values()].filter(prompt => prompt.sessionKey === sessionKey)

export const promptAt = (sessionKey: string, stage: KeptPrompt["stage"]) =>
  promptsOf(sessionKey).find(prompt => prompt.stage === stage)

export function keepPrompt(prompt: KeptPrompt): KeptPrompt {
  prompts.set(prompt.messageId, prompt)
  changed(prompt.sessionKey)
  return prompt
}

export function changePrompt(messageId: string, change: Partial<KeptPrompt>): void {
  const prompt = prompts.get(messageId)
  if (prompt) keepPrompt({ ...prompt, ...change })
}

export function forgetPrompt(messageId: string): void {
  const prompt = prompts.get(messageId)
  if (!prompt) return
  prompts.delete(messageId)
  changed(prompt.sessionKey)
}

/** With a chat its prompts go, and while it has one it isn't taken for an unused chat. */
historyLoaders.add({
  forget: sessionKeys => {
    for (const { messageId } of sessionKeys.flatMap(promptsOf)) forgetPrompt(messageId)
  },
  isInUse: sessionKey => promptsOf(sessionKey).length > 0,
})

/** The shown chat goes on under another number. What was sent before keeps the one that the host knows it by. */
export function movePrompts(sessionKey: string, generation: number): void {
  for (const { messageId, stage } of promptsOf(sessionKey)) {
    if (stage !== "sent") changePrompt(messageId, { generation })
  }
}

export function showPromptsOf(sessionKey: string): void {
  const { activeSessionKey, turnTimingsByUserMessageId: timings } = getSession()
  if (activeSessionKey === sessionKey) setSession(viewOfPrompts(promptsOf(sessionKey), timings))
}

function changed(sessionKey: string): void {
  showPromptsOf(sessionKey)
  promptsRead
    .then(() => writeLasting(storageKey, whatToKeep()))
    .catch(error => console.warn("The prompts could not be kept:", error))
}

const whatToKeep = () =>
  [...prompts.values()]
    .filter(({ isFromTranscript }) => !isFromTranscript)
    .map(({ sessionKey, cwd, message, modelRef, media, messageId }): SentPrompt => {
      return { sessionKey, cwd, message, modelRef, media, messageId }
    })

async function readPrompts(): Promise<void> {
  try {
    const kept = ((await readLasting(storageKey)) ?? []) as SentPrompt[]
    const newer = [...prompts]
    for (const prompt of kept) prompts.set(prompt.messageId, { ...prompt, stage: "unclear" })
    for (const [messageId, prompt] of newer) prompts.set(messageId, prompt)
  } catch (error) {
    console.warn("The prompts of the last page could not be read:", error)
  }
}
