import { historyLoaders } from "../../chat-state/history-loaders.ts"
import { createLastingMap } from "../../core/lasting-map.ts"
import { viewOfPrompts } from "./prompt-view.ts"
import { getSession, setSession } from "./state.ts"
import type { KeptPrompt, SentPrompt } from "./types.ts"
import { endUnsentNotice } from "./unsent-notice.ts"

/**
 * Every prompt from the moment it is given until the chat's transcript has its answer. All that the page knows of its
 * way stands here and nowhere else. The composer has let go of it, so it also outlives the page.
 */

const {
  values: prompts,
  isRead: promptsRead,
  save,
} = createLastingMap<KeptPrompt, SentPrompt & { stage?: "withdrawn" }>("kept-prompts", {
  idOf: ({ messageId }) => messageId,
  toKept: prompt => {
    const { sessionKey, cwd, message, modelRef, media, messageId, sentAt, stage, isFromTranscript } = prompt
    if (isFromTranscript) return undefined
    const kept = { sessionKey, cwd, message, modelRef, media, messageId, sentAt }
    return stage === "withdrawn" ? { ...kept, stage } : kept
  },
  // Earlier versions kept no time. Today `undefined` is kept for a prompt that went back to the composer.
  fromKept: prompt => ({ sentAt: Date.now(), stage: "unclear", ...prompt }),
})
export const keptPrompts: ReadonlyMap<string, KeptPrompt> = prompts
export { promptsRead }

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

export const wentBack = { stage: "returned", sentAt: undefined } as const

export function forgetPrompt(messageId: string): void {
  const prompt = prompts.get(messageId)
  if (!prompt) return
  prompts.delete(messageId)
  changed(prompt.sessionKey)
}

/** With a chat its prompts go, and while it has one it isn't taken for an unused chat. */
historyLoaders.add({
  forget: sessionKeys => {
    for (const { messageId } of sessionKeys.flatMap(promptsOf)) {
      forgetPrompt(messageId)
      endUnsentNotice(messageId)
    }
  },
  isInUse: sessionKey => promptsOf(sessionKey).length > 0,
  unanswered: async () => {
    await promptsRead
    return [...prompts.values()].flatMap(prompt => {
      const { sessionKey, cwd, message, media, sentAt } = prompt
      const text = message || (media?.[0]?.fileName ?? "")
      return sentAt === undefined ? [] : { sessionKey, text, sentAt, workspacePath: cwd }
    })
  },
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

/** The disk has all that is kept by now when this settles. */
export let promptsSaved: Promise<void> = Promise.resolve()

function changed(sessionKey: string): void {
  showPromptsOf(sessionKey)
  promptsSaved = save()
}
