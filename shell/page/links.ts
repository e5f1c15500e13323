import { listenLast } from "./last-listener.ts"

/** Stops the clicks that would open a window of the browser, before one shows. */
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
  if (event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey) return event.button < 2
  return event.button === 0 && isNewWindow(link.target)
}

function isNewWindow(target: string): boolean {
  if (!target || /^_(self|parent|top)$/i.test(target)) return false
  return !document.querySelector(`iframe[name="${CSS.escape(target)}"]`)
}
