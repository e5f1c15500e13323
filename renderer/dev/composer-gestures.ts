/** Gestures with files, which a test can't perform with mouse and keyboard alone. */

function transfer(names: string[]): DataTransfer {
  const data = new DataTransfer()
  for (const name of names) data.items.add(new File(["x"], name, { type: "image/png" }))
  return data
}

const options = { bubbles: true, cancelable: true }
const send = (event: Event) => document.querySelector("textarea")?.dispatchEvent(event)

export const dropFiles = (...names: string[]) =>
  send(new DragEvent("drop", { ...options, dataTransfer: transfer(names) }))
/** Pastes cells in the way of a spreadsheet program, which adds an image of them. */
export function pasteCells(text: string) {
  const clipboardData = transfer(["image.png"])
  clipboardData.setData("text/plain", text)
  return send(new ClipboardEvent("paste", { ...options, clipboardData }))
}
export const pasteFiles = (...names: string[]) =>
  send(new ClipboardEvent("paste", { ...options, clipboardData: transfer(names) }))
