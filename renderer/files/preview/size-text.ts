import { formatAttachmentSize } from "../../chat-view/file-size.ts"

/** Formats a size. If it is unknown, the file was too large to be read as a text. */
export const sizeText = (bytes?: number) => (bytes ? formatAttachmentSize(bytes) : "> 2MB")
