import type { AcpPrompt } from "./types.ts"

export type SentPrompt = AcpPrompt & { messageId: string }

const storageKey = "tessro:kept-prompts"

/**
 * By message id: what was sent, or waits to be, and hasn't ended well. The composer has let go of it, so it also
 * outlives the page: the agent may never have got it.
 */
const prompts = new Map(readPrompts().map(prompt => [prompt.messageId, prompt]))
export const keptPrompts: ReadonlyMap<string, SentPrompt> = prompts

export function keepPrompt(prompt: SentPrompt): void {
  prompts.set(prompt.messageId, prompt)
  savePrompts()
}

export function forgetPrompt(messageId: string): void {
  if (prompts.delete(messageId)) savePrompts()
}

/** With a chat its prompts go. */
export function forgetPromptsOf(sessionKey: string): void {
  for (const prompt of prompts.values()) if (prompt.sessionKey === sessionKey) forgetPrompt(prompt.messageId)
}

function readPrompts(): SentPrompt[] {
  try {
    return JSON.parse(localStorage.getItem(storageKey) ?? "[]") as SentPrompt[]
  } catch (error) {
    console.warn("The prompts of the last page could not be read:", error)
    return []
  }
}

function savePrompts(): void {
  try {
    if (prompts.size > 0) localStorage.setItem(storageKey, JSON.stringify([...prompts.values()]))
    else localStorage.removeItem(storageKey)
  } catch (error) {
    console.warn("The prompts could not be kept:", error)
  }
}
