import type { StoreApi } from "zustand"
import { readPersistent, writePersistent } from "../../core/persistent-storage.ts"
import type { ComposerAttachment, Draft } from "./draft-types.ts"

const storageKey = "chat-draft"

export type StoredDraft = Pick<Draft, "text" | "attachments" | "returned" | "cameBack">

/** Leaves out what isn't staged, and the previews: they can be large, and staging the files again recreates them. */
const storableAttachments = (attachments: readonly ComposerAttachment[]): ComposerAttachment[] =>
  attachments.filter(({ stagedPath }) => stagedPath).map(attachment => ({ ...attachment, preview: null }))

export async function readDraft(): Promise<StoredDraft | undefined> {
  try {
    const stored = (await readPersistent(storageKey)) as StoredDraft | undefined
    const awaitStaging = (attachments: ComposerAttachment[]) =>
      attachments.map(attachment => ({ ...attachment, status: "staging" as const }))
    return (
      stored && {
        text: stored.text,
        cameBack: stored.cameBack ?? null,
        attachments: awaitStaging(stored.attachments),
        returned: stored.returned.map(prompt => ({
          ...prompt,
          attachments: awaitStaging(prompt.attachments),
        })),
      }
    )
  } catch (error) {
    console.warn("The last draft could not be read:", error)
    return undefined
  }
}

function saveDraft({ text, attachments, returned, beingChecked, cameBack }: Draft): void {
  const unsent = [...beingChecked, { text, attachments }]
  const stored: StoredDraft = {
    text: unsent.flatMap(({ text }) => text || []).join("\n"),
    cameBack,
    attachments: unsent.flatMap(({ attachments }) => storableAttachments(attachments)),
    returned: returned.map(prompt => ({ ...prompt, attachments: storableAttachments(prompt.attachments) })),
  }
  writePersistent(storageKey, stored).catch(error => console.warn("The draft could not be kept:", error))
}

/** Stores the draft at each change, since a page that is closing has no time left for it. */
export const storeDraftChanges = (draft: StoreApi<Draft>) => draft.subscribe(saveDraft)
