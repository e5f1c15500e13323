/**
 * Keeps the beginning and the end of a text that is too long, with a note between them. A character that was cut
 * in half, here or before, is mended: providers refuse a request with one in it, and so every later one.
 */
export function cutMiddle(text: string, longest: number): string {
  if (text.length <= longest) return text.toWellFormed()
  const half = Math.floor(longest / 2)
  const note = `[… ${text.length - 2 * half} characters left out …]`
  return `${text.slice(0, half)}\n${note}\n${text.slice(-half)}`.toWellFormed()
}
