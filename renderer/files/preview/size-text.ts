import { formatAttachmentSize } from "../../chat-view/file-size.ts"

/** A file whose size nobody tells is one that was too large for a text. */
export const sizeText = (bytes?: number) => (bytes ? formatAttachmentSize(bytes) : "> 2MB")
