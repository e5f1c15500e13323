/** `execCommand` takes seconds for thousands of lines. */
const maxTypedLines = 200

/** Replaces the whole text of the input, and moves the cursor to its end. */
export function writeText(input: HTMLTextAreaElement, text: string): void {
  replaceText(input, text, 0, input.value.length)
}

/**
 * Replaces a part of the input's text, and moves the cursor behind it. If the input has the focus, this counts as
 * typing, so that Ctrl+Z undoes it. Setting `value` would leave the earlier undo steps without their text.
 */
export function replaceText(input: HTMLTextAreaElement, text: string, start: number, end: number): void {
  const { value } = input
  const wanted = value.slice(0, start) + text + value.slice(end)
  const caret = start + text.length
  const isLong = text.split("\n", maxTypedLines + 1).length > maxTypedLines
  if (document.activeElement !== input || input.disabled || isLong) {
    input.value = wanted
    input.setSelectionRange(caret, caret)
    return
  }
  input.setSelectionRange(start, end)
  const isWritten = document.execCommand(text ? "insertText" : "delete", false, text)
  if (!isWritten || input.value !== wanted) input.value = wanted
  // Moving the cursor ends the undo step, so that what is typed next can be undone separately.
  input.setSelectionRange(0, 0)
  input.setSelectionRange(caret, caret)
}
