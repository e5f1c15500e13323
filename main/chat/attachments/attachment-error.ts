type AttachmentErrorCode =
  "invalidReference" | "staleSession" | "notFile" | "unavailable" | "unsafeUrl" | "operationFailed"

export class AttachmentError extends Error {
  readonly code: AttachmentErrorCode

  constructor(code: AttachmentErrorCode) {
    super(code)
    this.code = code
  }
}

/** Returns a code for the page, which must get neither a path nor the system's message. */
export function attachmentErrorCode(error: unknown): AttachmentErrorCode {
  if (error instanceof AttachmentError) return error.code
  return (error as NodeJS.ErrnoException | undefined)?.code === "ENOENT" ? "unavailable" : "operationFailed"
}
