/** Returns the files in the clipboard, or none if the text was meant. */
export function pastedFiles(clipboard: DataTransfer): File[] {
  const files = [...clipboard.items]
    .filter(({ kind }) => kind === "file")
    .flatMap(item => item.getAsFile() ?? [])
  // Spreadsheets copy cells as text and, in addition, as an image.
  const isText = files.length === 1 && clipboard.getData("text/plain").trim() !== ""
  return isText && files[0]!.type.startsWith("image/") ? [] : files
}
