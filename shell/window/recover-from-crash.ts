const minCrashIntervalMs = 10_000

/** By the clock of `performance.now()`. Of any of the application's windows: those of dialogs are never reopened. */
let lastCrashAt = Number.NEGATIVE_INFINITY

/** Reopens a crashed window, unless the last crash was less than ten seconds ago. Returns whether it is open again. */
export async function recoverFromCrash(reopen: () => Promise<void>): Promise<boolean> {
  const now = performance.now()
  const again = now - lastCrashAt < minCrashIntervalMs
  lastCrashAt = now
  try {
    if (again) throw new Error("It crashed again right after it was opened.")
    console.warn("Tessro's window has crashed and opens again.")
    await reopen()
    return true
  } catch (error) {
    console.error("Tessro's window can't be opened again. Tessro ends now:", error)
    return false
  }
}
