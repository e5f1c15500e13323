/**
 * Calls `interrupt` every second until `isThere` returns false. Before the browser leaves an untrusted page, it asks
 * that page, and would wait forever for one whose script doesn't return.
 */
export function interruptUntilGone(isThere: () => boolean, interrupt: () => void): void {
  const timer = setInterval(() => {
    if (isThere()) interrupt()
    else clearInterval(timer)
  }, 1000).unref()
}
