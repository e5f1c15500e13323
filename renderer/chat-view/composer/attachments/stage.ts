import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { getDraft, setDraft, useDraft } from "../draft.ts"
import type { ComposerAttachment, Draft } from "../draft-types.ts"
import { readFileAsBase64 } from "./read-file.ts"
import { stageAgain } from "./stage-again.ts"

type Change = Partial<ComposerAttachment>

/** Changes attachments of the draft and of returned prompts. One that was removed or sent meanwhile stays as it is. */
function changeAttachments(change: (attachment: ComposerAttachment) => Change | undefined): void {
  const changed = (attachments: ComposerAttachment[]) =>
    attachments.map(attachment => {
      const fields = change(attachment)
      return fields ? { ...attachment, ...fields } : attachment
    })
  setDraft(({ attachments, returned }) => ({
    attachments: changed(attachments),
    returned: returned.map(prompt => ({ ...prompt, attachments: changed(prompt.attachments) })),
  }))
}

const changeAttachment = (id: string, change: Change) =>
  changeAttachments(attachment => (attachment.id === id ? change : undefined))

export const removeAttachment = (id: string) =>
  setDraft(({ attachments }) => ({ attachments: attachments.filter(attachment => attachment.id !== id) }))

function addPlaceholder(fileName: string, mimeType = "", fileSize = 0): string {
  const id = crypto.randomUUID()
  const placeholder = {
    id,
    fileName,
    mimeType,
    fileSize,
    stagedPath: "",
    preview: null,
    status: "staging" as const,
  }
  setDraft(({ attachments }) => ({ attachments: [...attachments, placeholder] }))
  return id
}

/** Also removes the error of another attachment, which this one may have shown meanwhile. */
const ready = { status: "ready", error: undefined } as const

const lastSegment = (path: string) => path.split(/[\\/]/).at(-1) || "file"

export async function stagePaths(filePaths: string[]): Promise<void> {
  const ids = filePaths.map(path => addPlaceholder(lastSegment(path)))
  try {
    const staged = await hostApi.files.stagePaths({ filePaths })
    ids.forEach((id, index) => {
      const attachment = staged[index]
      if (!attachment) console.error("[stagePathFiles] No staged data for attachment", filePaths[index])
      changeAttachment(
        id,
        attachment ? { ...attachment, ...ready } : { status: "error", error: "Staging failed" },
      )
    })
  } catch (error) {
    console.error("[stagePathFiles] Failed to stage files", error)
    // All other attachments that are being staged show the error, too, until their own responses arrive.
    const failed: Change = { status: "error", error: errorMessage(error) }
    changeAttachments(({ status }) => (status === "staging" ? failed : undefined))
  }
}

/** Stages files without a path: pasted images, and files dragged out of other programs. */
export async function stageBuffers(files: File[]): Promise<void> {
  const typeOf = (file: File) => file.type || "application/octet-stream"
  // All placeholders are added in one batch. A later one would change the message, and an Enter that waits for the
  // files would be forgotten.
  const ids = files.map(file => addPlaceholder(file.name, typeOf(file), file.size))
  for (const [index, file] of files.entries()) {
    const id = ids[index]!
    try {
      const base64 = await readFileAsBase64(file)
      const staged = await hostApi.files.stageBuffer({ base64, fileName: file.name, mimeType: typeOf(file) })
      changeAttachment(id, { ...staged, ...ready })
    } catch (error) {
      console.error("[stageBuffer] Error staging file", error)
      changeAttachment(id, { status: "error", error: errorMessage(error) })
    }
  }
}

/** Restored attachments that are or were staged again. */
const restagedIds = new Set<string>()
let isFollowing = false

/** Stages the attachments of the last draft again, whenever that is restored. Further calls do nothing. */
export function restoreAttachments(): void {
  if (isFollowing) return
  isFollowing = true
  restageNew(getDraft())
  useDraft.subscribe(restageNew)
}

function restageNew({ attachments, returned }: Draft): void {
  for (const attachment of [...attachments, ...returned.flatMap(prompt => prompt.attachments)]) {
    // Those that the user has just attached have no copy yet.
    const isRestored = attachment.status === "staging" && attachment.stagedPath !== ""
    if (!isRestored || restagedIds.has(attachment.id)) continue
    restagedIds.add(attachment.id)
    restage(attachment)
  }
}

async function restage({ id, stagedPath, fileName }: ComposerAttachment): Promise<void> {
  try {
    const staged = await stageAgain(stagedPath)
    changeAttachment(id, { ...staged, fileName, ...ready })
  } catch (error) {
    console.warn("[restoreAttachments] An attachment of the last draft is gone", error)
    changeAttachment(id, { status: "error", error: errorMessage(error) })
  }
}
