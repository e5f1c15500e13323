/** What a test can't do with mouse and keys alone: bring files along. */

function transfer(names: string[]): DataTransfer {
  const data = new DataTransfer()
  for (const name of names) data.items.add(new File(["x"], name, { type: "image/png" }))
  return data
}

const options = { bubbles: true, cancelable: true }
const send = (event: Event) => document.querySelector("textarea")?.dispatchEvent(event)

export const dropFiles = (...names: string[]) =>
  send(new DragEvent("drop", { ...options, dataTransfer: transfer(names) }))
/** As a spreadsheet gives its cells: with a picture of them. */
export function pasteCells(text: string) {
  const clipboardData = transfer(["image.png"])
  clipboardData.setData("text/plain", text)
  return send(new ClipboardEvent("paste", { ...options, clipboardData }))
}
export const pasteFiles = (...names: string[]) =>
  send(new ClipboardEvent("paste", { ...options, clipboardData: transfer(names) }))
