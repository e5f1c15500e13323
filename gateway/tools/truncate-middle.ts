/**
 * Truncates a long text in the middle, and notes how much is missing. Also repairs characters that were cut in half
 * (lone surrogates), here or before: providers reject a request with one, and so all later requests of the chat.
 */
export function truncateMiddle(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text.toWellFormed()
  const half = Math.floor(maxLength / 2)
  const note = `[… ${text.length - 2 * half} characters left out …]`
  return `${text.slice(0, half)}\n${note}\n${text.slice(-half)}`.toWellFormed()
}
