import type { StoreApi } from "zustand"
import { createPersistentValue } from "../../core/persistent-value.ts"
import type { ComposerAttachment, Draft } from "./draft-types.ts"

type StoredDraft = Pick<Draft, "text" | "attachments" | "returned" | "cameBack">

/** Leaves out what isn't staged, and the previews: they can be large, and staging the files again recreates them. */
const storableAttachments = (attachments: readonly ComposerAttachment[]): ComposerAttachment[] =>
  attachments.filter(({ stagedPath }) => stagedPath).map(attachment => ({ ...attachment, preview: null }))

function toStored({ text, attachments, returned, beingChecked, cameBack }: Draft): StoredDraft {
  const unsent = [...beingChecked, { text, attachments }]
  return {
    text: unsent.flatMap(({ text }) => text || []).join("\n"),
    cameBack,
    attachments: unsent.flatMap(({ attachments }) => storableAttachments(attachments)),
    returned: returned.map(prompt => ({ ...prompt, attachments: storableAttachments(prompt.attachments) })),
  }
}

/** Puts the stored draft before what was typed until it was read. Its attachments have to be staged again. */
function joinDrafts(stored: StoredDraft, { text, attachments, returned, cameBack }: Draft): StoredDraft {
  const awaitStaging = (attachments: ComposerAttachment[]) =>
    attachments.map(attachment => ({ ...attachment, status: "staging" as const }))
  const storedPrompts = stored.returned.map(prompt => ({
    ...prompt,
    attachments: awaitStaging(prompt.attachments),
  }))
  return {
    text: stored.text + text,
    cameBack: cameBack ?? stored.cameBack ?? null,
    attachments: [...awaitStaging(stored.attachments), ...attachments],
    returned: [...storedPrompts, ...returned],
  }
}

/**
 * Restores the last draft, and stores the draft at each change, since a page that is closing has no time left for it.
 */
export function persistDraft(draft: StoreApi<Draft>): void {
  const { write } = createPersistentValue<StoredDraft>("chat-draft", stored =>
    draft.setState(now => joinDrafts(stored, now)),
  )
  draft.subscribe(() => {
    write(() => toStored(draft.getState())).catch(error =>
      console.warn("The draft could not be stored:", error),
    )
  })
}
