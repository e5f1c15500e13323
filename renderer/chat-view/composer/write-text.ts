/** The browser takes seconds to type thousands of lines. */
const mostTypedLines = 200

/**
 * Replaces what stands in the input. Where the cursor is in it this counts as typing, so that Ctrl+Z leads through
 * it; setting the value would leave the steps before it without their text.
 */
export function writeText(input: HTMLTextAreaElement, text: string): void {
  const isLong = text.split("\n", mostTypedLines + 1).length > mostTypedLines
  if (document.activeElement !== input || input.disabled || isLong) {
    input.value = text
    input.setSelectionRange(text.length, text.length)
    return
  }
  input.select()
  const isWritten = document.execCommand(text ? "insertText" : "delete", false, text)
  if (!isWritten || input.value !== text) input.value = text
  // A cursor that moves ends the step: what is typed next can be undone by itself.
  input.setSelectionRange(0, 0)
  input.setSelectionRange(text.length, text.length)
}
