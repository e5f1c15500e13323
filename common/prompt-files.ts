/**
 * What Tessro adds to a block of a prompt, as `_meta.tarvo`. The model doesn't get it, but the transcript keeps it, and
 * with it the names of the files that were sent. The gateway has its own code to read it, `ownData`.
 */
export interface PromptFileData {
  fileName?: string
  /** Identifies the staged copy of the file. */
  stagingId?: string
  /** Set if the block describes these files in words, for a model without vision support. */
  described?: DescribedFile[]
}

export interface DescribedFile {
  uri?: string
  fileName?: string
  mimeType?: string
  stagingId?: string
}

export const withFileData = (tarvo: PromptFileData) => ({ _meta: { tarvo } })

/**
 * Returns the data of a transcript's block. Ignores fields with invalid values, since a transcript can contain
 * anything.
 */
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
