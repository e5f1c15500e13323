import type { OverlayMessage } from "./messages.ts"
import type { DrawOverlay, Overlay } from "./overlay-surface.ts"
import { overlays } from "./overlays.ts"

interface OpenOverlay {
  id: number
  host: HTMLElement
  frame: HTMLIFrameElement
  /** The element in the page, or in the overlay below. */
  focusedBefore: HTMLElement | null
  /** The element in the overlay itself. */
  focused: HTMLElement | null
  receive: undefined | ((message: never) => void)
}

export const overlayFrameName = "tessro-overlay"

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
      const isOurs = open.some(({ host }) => host === target || host === relatedTarget)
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
    const [{ host, focusedBefore }] = open.splice(index, 1) as [OpenOverlay]
    host.remove()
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
      const { host, frame } = createHost()
      const overlay: OpenOverlay = { id, host, frame, focusedBefore, focused: null, receive: undefined }
      open.push(overlay)
      document.documentElement.append(host)
      host.showPopover()
      frame.contentWindow!.focus()
      frame.contentDocument!.addEventListener("focusin", ({ target }) => {
        overlay.focused = target as HTMLElement
      })
      const draw = overlays[message.name] as DrawOverlay
      const tell = (answer: unknown) => send(id, answer)
      const surface: Overlay = {
        document: frame.contentDocument!,
        send: tell,
        close(answer) {
          close(id)
          tell(answer)
        },
      }
      overlay.receive = draw(surface, message.content as never)
    }
  }
}

function createHost(): { host: HTMLElement; frame: HTMLIFrameElement } {
  const host = document.createElement("div")
  host.popover = "manual"
  const frame = document.createElement("iframe")
  frame.name = overlayFrameName
  for (const element of [host, frame]) {
    element.style.cssText =
      "position: fixed; inset: 0; width: 100%; height: 100%; margin: 0; padding: 0; border: 0; background: none; color-scheme: inherit"
  }
  host.attachShadow({ mode: "closed" }).append(frame)
  return { host, frame }
}
