import type { KeyInput } from "../types.ts"
import { listenLast } from "./last-listener.ts"
import { keyPath } from "./messages.ts"

const modifiers = ["Control", "Shift", "Alt", "Meta", "AltGraph"]
const editingKeys =
  /^(?:[acvxyz]|Backspace|Delete|Insert|Enter|Home|End|PageUp|PageDown|ArrowUp|ArrowDown|ArrowLeft|ArrowRight)$/i

/**
 * Offers shortcuts first to the main process, then to the page, then with `report` to the menu. The browser's own ones
 * (a new tab, print, back) have no effect, and events that a script has created don't count. In a frame, the page there
 * comes first, since only Tessro's own page can ask the main process.
 */
export function watchShortcuts(report: (input: KeyInput) => void): void {
  const canAsk = window === window.top
  /** Whether Alt is pressed without any other key. If it is released like that, the menu opens. */
  let isAltAlone = false

  addEventListener(
    "keydown",
    event => {
      if (!event.isTrusted) return
      isAltAlone = event.key === "Alt" && !event.ctrlKey && !event.shiftKey && !event.metaKey
      if (!canAsk || !isShortcut(event) || !isConsumed(toInput(event))) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    true,
  )
  listenLast("keydown", event => {
    if (!event.isTrusted || event.defaultPrevented || !isShortcut(event) || isEditingShortcut(event)) return
    event.preventDefault()
    report(toInput(event))
  })
  listenLast("keyup", event => {
    if (!event.isTrusted || event.key !== "Alt" || !isAltAlone || event.defaultPrevented) return
    event.preventDefault()
    report(toInput(event))
  })
  addEventListener("pointerdown", () => {
    isAltAlone = false
  })
}

/** Whether the keys do more than type a character: with Ctrl, Alt or Meta, or a function key alone. */
export function isShortcut(event: KeyboardEvent): boolean {
  if (event.isComposing || modifiers.includes(event.key)) return false
  // Shift+F10 opens the context menu.
  if (event.shiftKey && event.key === "F10") return false
  // Shift+Escape opens the browser's task manager, which can end the page.
  if (event.shiftKey && event.key === "Escape") return true
  return event.ctrlKey || event.metaKey || event.altKey || /^F\d+$/.test(event.key)
}

/** Whether the browser handles the shortcut in a text field, as Ctrl+C or Ctrl+Home. */
export const isEditingShortcut = (event: KeyboardEvent) =>
  event.ctrlKey && !event.altKey && editingKeys.test(event.key)

/**
 * Whether the main process has handled the shortcut. Sends a synchronous request, since the event can't wait for a
 * later response. It takes some 2 ms.
 */
function isConsumed(input: KeyInput): boolean {
  const request = new XMLHttpRequest()
  request.open("GET", `${keyPath}?${encodeURIComponent(JSON.stringify(input))}`, false)
  request.send()
  return request.responseText === "consumed"
}

function toInput(event: KeyboardEvent): KeyInput {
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
