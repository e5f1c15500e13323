/** The files that somebody pastes; none where text is meant. */
export function pastedFiles(clipboard: DataTransfer): File[] {
  const files = [...clipboard.items]
    .filter(({ kind }) => kind === "file")
    .flatMap(item => item.getAsFile() ?? [])
  // Cells of a spreadsheet come with a picture of themselves.
  const isText = files.length === 1 && clipboard.getData("text/plain").trim() !== ""
  return isText && files[0]!.type.startsWith("image/") ? [] : files
}
