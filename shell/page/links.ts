/*
 * Hands a link's URL to `open` when a click on it would leave the current frame for a window or an
 * outer page. Clicks that the page has already cancelled are left alone.
 */
import { listenLast } from "./last-listener.ts"

/** Intercepts clicks that would open a browser window, or replace the application's page by one from a frame. */
export function watchLinks(open: (url: string) => void): void {
  const check = (event: MouseEvent) => {
    const link = event.composedPath().find(isLink)
    if (!link || event.defaultPrevented || !wantsWindow(link, event)) return
    event.preventDefault()
    open(link.href)
  }
  listenLast("click", check)
  listenLast("auxclick", check)
}

function isLink(target: EventTarget): target is HTMLAnchorElement | HTMLAreaElement {
  return (target instanceof HTMLAnchorElement || target instanceof HTMLAreaElement) && Boolean(target.href)
}

function wantsWindow(link: HTMLAnchorElement | HTMLAreaElement, event: MouseEvent): boolean {
  // The middle button, or a modifier with the left one, counts whatever the target. Button 2 gives
  // false even with Ctrl.
  if (event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey) return event.button < 2
  return event.button === 0 && isOutside(link.target)
}

function isOutside(target: string): boolean {
  if (!target || /^_self$/i.test(target)) return false
  if (/^_top$/i.test(target)) return window !== window.top
  if (/^_parent$/i.test(target)) return window !== window.top && window.parent === window.top
  // A named frame in this document takes the link itself. `_blank` normally matches none, so it
  // counts as outside.
  return !document.querySelector(`iframe[name="${CSS.escape(target)}"]`)
}
