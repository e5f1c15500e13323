import type { OverlayMessage } from "./messages.ts"
import { drawFunctions } from "./overlay-list.ts"
import type { DrawOverlay, Overlay } from "./overlay-surface.ts"

interface OpenOverlay {
  id: number
  /** Covers the page, and contains the frame. */
  container: HTMLElement
  frame: HTMLIFrameElement
  /** The element in the page, or in the overlay below. */
  focusedBefore: HTMLElement | null
  /** The element in the overlay itself. */
  focused: HTMLElement | null
  receive: undefined | ((message: never) => void)
}

export const overlayFrameName = "tessro-overlay"

/**
 * Shows overlays, which are the shell's menus and dialogs, one above the other. Returns the function that handles the
 * main process's messages about them.
 */
export function createOverlays(
  send: (id: number, message: unknown) => void,
): (message: OverlayMessage) => void {
  /** From the lowest to the topmost. */
  const open: OpenOverlay[] = []

  // Hides the page's focus events while an overlay is open. A dialog of the page would take the focus back.
  for (const type of ["focus", "blur", "focusin", "focusout"]) {
    const hide = (event: Event) => {
      if (!open.length) return
      const { target, relatedTarget } = event as FocusEvent
      const isOurs = open.some(({ container }) => container === target || container === relatedTarget)
      const isTaken = !isOurs && type === "focus" && target instanceof HTMLElement
      if (isOurs || isTaken) event.stopImmediatePropagation()
      if (isTaken) keepFocus(target)
    }
    addEventListener(type, hide, true)
  }

  /** Returns the focus to the overlay. What the page wanted to focus gets it after the last overlay has closed. */
  const keepFocus = (wanted: HTMLElement) => {
    const { frame, focused } = open.at(-1)!
    open[0]!.focusedBefore = wanted
    frame.contentWindow!.focus()
    focused?.focus()
  }

  const close = (id: number) => {
    const index = open.findIndex(overlay => overlay.id === id)
    if (index < 0) return
    const [{ container, focusedBefore }] = open.splice(index, 1) as [OpenOverlay]
    container.remove()
    const above = open[index]
    if (above) above.focusedBefore = focusedBefore
    else {
      focusedBefore?.ownerDocument.defaultView?.focus()
      focusedBefore?.focus()
    }
  }

  return message => {
    const { id } = message
    if (message.kind === "message")
      open.find(overlay => overlay.id === id)?.receive?.(message.message as never)
    else if (message.kind === "close") close(id)
    else {
      const below = open.at(-1)?.frame.contentDocument ?? document
      const focusedBefore = below.activeElement as HTMLElement | null
      const { container, frame } = createContainer()
      const overlay: OpenOverlay = { id, container, frame, focusedBefore, focused: null, receive: undefined }
      open.push(overlay)
      document.documentElement.append(container)
      container.showPopover()
      frame.contentWindow!.focus()
      frame.contentDocument!.addEventListener("focusin", ({ target }) => {
        overlay.focused = target as HTMLElement
      })
      const draw = drawFunctions[message.name] as DrawOverlay
      const sendMessage = (message: unknown) => send(id, message)
      const surface: Overlay = {
        document: frame.contentDocument!,
        send: sendMessage,
        close(result) {
          close(id)
          sendMessage(result)
        },
      }
      overlay.receive = draw(surface, message.content as never)
    }
  }
}

function createContainer(): { container: HTMLElement; frame: HTMLIFrameElement } {
  const container = document.createElement("div")
  container.popover = "manual"
  const frame = document.createElement("iframe")
  frame.name = overlayFrameName
  for (const element of [container, frame]) {
    element.style.cssText =
      "position: fixed; inset: 0; width: 100%; height: 100%; margin: 0; padding: 0; border: 0; background: none; color-scheme: inherit"
  }
  container.attachShadow({ mode: "closed" }).append(frame)
  return { container, frame }
}
