/** Does at once what is asked for, and then once in each interval for all that came in it. */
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
    ask: () => {
      if (timer) isWanted = true
      else run()
    },
    end: () => clearTimeout(timer),
  }
}
