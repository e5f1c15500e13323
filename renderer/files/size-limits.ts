const mebibyte = 1024 * 1024

/** Bytes. The limit for texts. */
export const maxTextBytes = 2 * mebibyte
/** Bytes. The limit for most other files. */
export const maxBinaryBytes = 50 * mebibyte
/** Bytes. The limit for Word and PowerPoint files. */
export const maxOfficeBytes = 20 * mebibyte
