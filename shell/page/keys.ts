import type { InputEvent } from "../types.ts"
import { listenLast } from "./last-listener.ts"
import { keyPath } from "./messages.ts"

const modifiers = ["Control", "Shift", "Alt", "Meta", "AltGraph"]
const editing =
  /^(?:[acvxyz]|Backspace|Delete|Insert|Enter|Home|End|PageUp|PageDown|ArrowUp|ArrowDown|ArrowLeft|ArrowRight)$/i

/**
 * Offers key combinations first to the application, then to the page, then to the menu. The browser's own ones (a new
 * tab, print, back) have no effect, and events that a script has created don't count. In a frame, the page there comes
 * first, since only the application's own page can ask the main process.
 */
export function watchKeys(report: (input: InputEvent) => void): void {
  const canAsk = window === window.top
  let altAlone = false

  addEventListener(
    "keydown",
    event => {
      if (!event.isTrusted) return
      altAlone = event.key === "Alt" && !event.ctrlKey && !event.shiftKey && !event.metaKey
      if (!canAsk || !isCombination(event) || !isConsumed(toInput(event))) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    true,
  )
  listenLast("keydown", event => {
    if (!event.isTrusted || event.defaultPrevented || !isCombination(event) || editsText(event)) return
    event.preventDefault()
    report(toInput(event))
  })
  listenLast("keyup", event => {
    if (!event.isTrusted || event.key !== "Alt" || !altAlone || event.defaultPrevented) return
    event.preventDefault()
    report(toInput(event))
  })
  addEventListener("pointerdown", () => {
    altAlone = false
  })
}

export function isCombination(event: KeyboardEvent): boolean {
  if (event.isComposing || modifiers.includes(event.key)) return false
  // Shift+F10 opens the context menu.
  if (event.shiftKey && event.key === "F10") return false
  // Shift+Escape opens the browser's task manager, which can end the page.
  if (event.shiftKey && event.key === "Escape") return true
  return event.ctrlKey || event.metaKey || event.altKey || /^F\d+$/.test(event.key)
}

export const editsText = (event: KeyboardEvent) => event.ctrlKey && !event.altKey && editing.test(event.key)

/** A synchronous request, since the event can't wait for a later response. It takes some 2 ms. */
function isConsumed(input: InputEvent): boolean {
  const request = new XMLHttpRequest()
  request.open("GET", `${keyPath}?${encodeURIComponent(JSON.stringify(input))}`, false)
  request.send()
  return request.responseText === "consumed"
}

function toInput(event: KeyboardEvent): InputEvent {
  return {
    type: event.type === "keyup" ? "keyUp" : "keyDown",
    key: event.key,
    code: event.code,
    control: event.ctrlKey,
    meta: event.metaKey,
    alt: event.altKey,
    shift: event.shiftKey,
  }
}
