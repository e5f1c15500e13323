/**
 * What Tessro writes beside a block of a prompt, as `_meta.tarvo`. It isn't for the model: the transcript keeps it, and
 * it tells which files were sent. The gateway reads it too, in `sessions/summary.ts`, and shares no code with this.
 */
export interface PromptFileData {
  fileName?: string
  /** Finds the copy that was made to be sent. */
  stagingId?: string
  /** The files that the block tells in words, for a model that can't see them. */
  described?: DescribedFile[]
}

export interface DescribedFile {
  uri?: string
  fileName?: string
  mimeType?: string
  stagingId?: string
}

export const withFileData = (tarvo: PromptFileData) => ({ _meta: { tarvo } })

/** Transcripts can hold anything. */
export function fileDataOf(block: unknown): PromptFileData {
  const { fileName, stagingId, described } = (block as Partial<Block> | null | undefined)?._meta?.tarvo ?? {}
  return {
    ...(isFilled(fileName) && { fileName }),
    ...(isFilled(stagingId) && { stagingId }),
    ...(Array.isArray(described) && {
      described: described.filter(file => file && typeof file === "object"),
    }),
  }
}

type Block = ReturnType<typeof withFileData>

const isFilled = (text: unknown): text is string => typeof text === "string" && text.trim() !== ""
