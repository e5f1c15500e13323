const mebibyte = 1024 * 1024

/** In bytes: as much of a text as the window takes. */
export const textLimit = 2 * mebibyte
/** The same for all that isn't text. */
export const bytesLimit = 50 * mebibyte
/** Word and PowerPoint files. */
export const officeLimit = 20 * mebibyte
