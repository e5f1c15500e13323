/**
 * The outbox of the chat page: holds every prompt from the moment it is submitted until the transcript has its reply,
 * and withdrawn ones forever. No other module stores a prompt's delivery state. Prompts survive a reload of the page,
 * since the composer no longer has their text, but are `unclear` afterwards, unless they were withdrawn.
 */

import { sessionHooks } from "../../chat-state/session-hooks.ts"
import { createPersistentMap } from "../../core/persistent-map.ts"
import { viewOfPrompts } from "./prompt-view.ts"
import { getSession, setSession } from "./session-store.ts"
import type { OutboxPrompt, SentPrompt } from "./types.ts"
import { dismissUnsentToast } from "./unsent-toast.ts"

const {
  values: prompts,
  whenRead: promptsRead,
  save,
} = createPersistentMap<OutboxPrompt, SentPrompt & { stage?: "withdrawn" }>("kept-prompts", {
  idOf: ({ messageId }) => messageId,
  toStored: prompt => {
    const { sessionKey, cwd, message, modelRef, media, messageId, sentAt, stage, isFromTranscript } = prompt
    if (isFromTranscript) return undefined
    const kept = { sessionKey, cwd, message, modelRef, media, messageId, sentAt }
    return stage === "withdrawn" ? { ...kept, stage } : kept
  },
  // Earlier versions didn't store `sentAt`. Today an explicit `undefined` means that the prompt went back to the
  // composer.
  fromStored: prompt => ({ sentAt: Date.now(), stage: "unclear", ...prompt }),
})
export const outbox: ReadonlyMap<string, OutboxPrompt> = prompts
export { promptsRead }

export const promptsOf = (sessionKey: string) =>
  [...prompts.values()].filter(prompt => prompt.sessionKey === sessionKey)

export const promptAt = (sessionKey: string, stage: OutboxPrompt["stage"]) =>
  promptsOf(sessionKey).find(prompt => prompt.stage === stage)

export function keepPrompt(prompt: OutboxPrompt): OutboxPrompt {
  prompts.set(prompt.messageId, prompt)
  changed(prompt.sessionKey)
  return prompt
}

export function changePrompt(messageId: string, change: Partial<OutboxPrompt>): void {
  const prompt = prompts.get(messageId)
  if (prompt) keepPrompt({ ...prompt, ...change })
}

export const returnedToComposer = { stage: "returned", sentAt: undefined } as const

export function forgetPrompt(messageId: string): void {
  const prompt = prompts.get(messageId)
  if (!prompt) return
  prompts.delete(messageId)
  changed(prompt.sessionKey)
}

/** Deletes a chat's prompts with the chat. A chat that has some doesn't count as unused. */
sessionHooks.add({
  forget: sessionKeys => {
    for (const { messageId } of sessionKeys.flatMap(promptsOf)) {
      forgetPrompt(messageId)
      dismissUnsentToast(messageId)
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

/** Moves the shown chat's prompts to a new generation. Sent prompts keep theirs, by which the host knows them. */
export function movePrompts(sessionKey: string, generation: number): void {
  for (const { messageId, stage } of promptsOf(sessionKey)) {
    if (stage !== "sent") changePrompt(messageId, { generation })
  }
}

export function showPromptsOf(sessionKey: string): void {
  const { activeSessionKey, turnTimingsByUserMessageId: timings } = getSession()
  if (activeSessionKey === sessionKey) setSession(viewOfPrompts(promptsOf(sessionKey), timings))
}

/** Settles when all changes up to now are on disk. */
export let promptsSaved: Promise<void> = Promise.resolve()

function changed(sessionKey: string): void {
  showPromptsOf(sessionKey)
  promptsSaved = save()
}
