import type { StoreApi } from "zustand"
import type { ComposerAttachment, Draft } from "./draft.ts"

const storageKey = "tessro:chat-draft"
const delayMs = 200

type KeptDraft = Pick<Draft, "text" | "attachments" | "returned">

/** A preview can be larger than the whole storage, and comes anew with the staging. */
const keptAttachments = (attachments: readonly ComposerAttachment[]): ComposerAttachment[] =>
  attachments.filter(({ stagedPath }) => stagedPath).map(attachment => ({ ...attachment, preview: null }))

export function readDraft(): Partial<KeptDraft> {
  try {
    const kept = JSON.parse(localStorage.getItem(storageKey) ?? "{}") as Partial<KeptDraft>
    const awaitStaging = (attachments: ComposerAttachment[] = []) =>
      attachments.map(attachment => ({ ...attachment, status: "staging" as const }))
    return {
      text: kept.text ?? "",
      attachments: awaitStaging(kept.attachments),
      returned: (kept.returned ?? []).map(prompt => ({
        ...prompt,
        attachments: awaitStaging(prompt.attachments),
      })),
    }
  } catch (error) {
    console.warn("The last draft could not be read:", error)
    return {}
  }
}

function saveDraft({ text, attachments, returned }: Draft): void {
  const kept: KeptDraft = {
    text,
    attachments: keptAttachments(attachments),
    returned: returned.map(prompt => ({ ...prompt, attachments: keptAttachments(prompt.attachments) })),
  }
  try {
    if (text || kept.attachments.length || returned.length) {
      localStorage.setItem(storageKey, JSON.stringify(kept))
    } else localStorage.removeItem(storageKey)
  } catch (error) {
    console.warn("The draft could not be kept:", error)
  }
}

/** Writes the draft a moment after it changed, however long the user goes on typing. */
export function keepDraft(draft: StoreApi<Draft>): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const save = () => {
    if (timer === undefined) return
    clearTimeout(timer)
    timer = undefined
    saveDraft(draft.getState())
  }
  draft.subscribe(() => {
    timer ??= setTimeout(save, delayMs)
  })
  globalThis.addEventListener?.("pagehide", save)
}
