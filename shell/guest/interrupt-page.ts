/**
 * The browser asks an untrusted page before it leaves, and would wait for the answer for ever. So whatever the page
 * does instead is ended, every second until it has gone.
 */
export function hurry(isThere: () => boolean, interrupt: () => void): void {
  const timer = setInterval(() => {
    if (isThere()) interrupt()
    else clearInterval(timer)
  }, 1000).unref()
}
