/** The browser takes seconds to type thousands of lines. */
const mostTypedLines = 200

/** Replaces all that stands in the input. The cursor goes to the end. */
export function writeText(input: HTMLTextAreaElement, text: string): void {
  replaceText(input, text, 0, input.value.length)
}

/**
 * Replaces a part of the input, with the cursor behind it. Where the cursor is in the input this counts as typing, so
 * that Ctrl+Z leads through it; setting the value would leave the steps before it without their text.
 */
export function replaceText(input: HTMLTextAreaElement, text: string, start: number, end: number): void {
  const { value } = input
  const wanted = value.slice(0, start) + text + value.slice(end)
  const caret = start + text.length
  const isLong = text.split("\n", mostTypedLines + 1).length > mostTypedLines
  if (document.activeElement !== input || input.disabled || isLong) {
    input.value = wanted
    input.setSelectionRange(caret, caret)
    return
  }
  input.setSelectionRange(start, end)
  const isWritten = document.execCommand(text ? "insertText" : "delete", false, text)
  if (!isWritten || input.value !== wanted) input.value = wanted
  // A cursor that moves ends the step: what is typed next can be undone by itself.
  input.setSelectionRange(0, 0)
  input.setSelectionRange(caret, caret)
}
