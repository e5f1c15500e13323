/**
 * Runs `check` now, and again `pauseMs` after each end. `hurry` runs it immediately, or once more right after the
 * current run. `check` must not reject.
 */
export function poll(check: () => Promise<void>, pauseMs: number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isRunning = false
  let isHurried = false
  let isStopped = false

  const run = async () => {
    clearTimeout(timer)
    isHurried = isRunning
    if (isRunning || isStopped) return
    isRunning = true
    await check()
    isRunning = false
    if (!isStopped) timer = setTimeout(run, isHurried ? 0 : pauseMs)
  }
  run()
  return {
    hurry: () => void run(),
    stop() {
      isStopped = true
      clearTimeout(timer)
    },
  }
}
