/** Removes trailing whitespace and extra empty lines, which remain when lines or references are removed. */
export const tidyLines = (text: string): string =>
  text
    .replace(/(?<![ \t])[ \t]+\n/g, "\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim()
