import type { KeyInput, WebContents } from "../../../shell/types.ts"

/** Makes Ctrl (or Cmd) with plus, minus or zero zoom the page, whatever has the focus in it. */
export function installZoomShortcuts(contents: WebContents): void {
  contents.on("before-input-event", (event, input) => {
    const step = zoomStep(input)
    if (step === undefined) return
    event.preventDefault()
    if (input.type === "keyDown") contents.setZoomLevel(step === 0 ? 0 : contents.getZoomLevel() + step)
  })
}

function zoomStep({ key, code, control, meta, alt }: KeyInput): -1 | 0 | 1 | undefined {
  if (!(control || meta) || alt) return undefined
  const pressed = (...names: string[]) => names.includes(key) || names.includes(code)
  if (pressed("+", "=", "Equal", "NumpadAdd")) return 1
  if (pressed("-", "Minus", "NumpadSubtract")) return -1
  if (pressed("0", "Digit0", "Numpad0")) return 0
  return undefined
}
