import type { StoreApi } from "zustand"
import { readPersistent, writePersistent } from "../../core/persistent-storage.ts"
import type { ComposerAttachment, Draft } from "./draft-types.ts"

const storageKey = "chat-draft"

export type KeptDraft = Pick<Draft, "text" | "attachments" | "returned" | "cameBack">

/** Leaves out what isn't staged, and the previews: they can be large, and staging the files again recreates them. */
const keptAttachments = (attachments: readonly ComposerAttachment[]): ComposerAttachment[] =>
  attachments.filter(({ stagedPath }) => stagedPath).map(attachment => ({ ...attachment, preview: null }))

export async function readDraft(): Promise<KeptDraft | undefined> {
  try {
    const kept = (await readPersistent(storageKey)) as KeptDraft | undefined
    const awaitStaging = (attachments: ComposerAttachment[]) =>
      attachments.map(attachment => ({ ...attachment, status: "staging" as const }))
    return (
      kept && {
        text: kept.text,
        cameBack: kept.cameBack ?? null,
        attachments: awaitStaging(kept.attachments),
        returned: kept.returned.map(prompt => ({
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

function saveDraft({ text, attachments, returned, inCheck, cameBack }: Draft): void {
  const unsent = [...inCheck, { text, attachments }]
  const kept: KeptDraft = {
    text: unsent.flatMap(({ text }) => text || []).join("\n"),
    cameBack,
    attachments: unsent.flatMap(({ attachments }) => keptAttachments(attachments)),
    returned: returned.map(prompt => ({ ...prompt, attachments: keptAttachments(prompt.attachments) })),
  }
  writePersistent(storageKey, kept).catch(error => console.warn("The draft could not be kept:", error))
}

/** Stores the draft at each change, since a page that is closing has no time left for it. */
export const keepDraft = (draft: StoreApi<Draft>) => draft.subscribe(saveDraft)
