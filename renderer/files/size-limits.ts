const mebibyte = 1024 * 1024

/** Bytes. The limit for texts. */
export const textLimit = 2 * mebibyte
/** Bytes. The limit for most other files. */
export const bytesLimit = 50 * mebibyte
/** Bytes. The limit for Word and PowerPoint files. */
export const officeLimit = 20 * mebibyte
