/** `trigger` calls `act` immediately, and then at most once in each interval. */
export function throttle(act: () => unknown, intervalMs: number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isWanted = false

  const run = () => {
    isWanted = false
    timer = setTimeout(() => {
      timer = undefined
      if (isWanted) run()
    }, intervalMs)
    act()
  }
  return {
    trigger: () => {
      if (timer) isWanted = true
      else run()
    },
    cancel: () => clearTimeout(timer),
  }
}
