/** Closes the gaps that removed lines and references leave. */
export const tidyLines = (text: string): string =>
  text
    .replace(/(?<![ \t])[ \t]+\n/g, "\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim()
