type AttachmentErrorCode =
  "invalidReference" | "staleSession" | "notFile" | "unavailable" | "unsafeUrl" | "operationFailed"

export class AttachmentError extends Error {
  readonly code: AttachmentErrorCode

  constructor(code: AttachmentErrorCode) {
    super(code)
    this.code = code
  }
}

/** The page gets a code alone, never a path or the system's words. */
export function attachmentErrorCode(error: unknown): AttachmentErrorCode {
  if (error instanceof AttachmentError) return error.code
  return (error as NodeJS.ErrnoException | undefined)?.code === "ENOENT" ? "unavailable" : "operationFailed"
}
