const killTimeoutMs = 5000

/** Ends this process with the application: the IPC channel closes then, however the application ends. */
export function endWithTheApplication(): void {
  process.once("disconnect", () => {
    setTimeout(() => process.kill(process.pid, "SIGKILL"), killTimeoutMs).unref()
    process.kill(process.pid, "SIGTERM")
  })
  // Otherwise the listener alone would keep short commands alive forever.
  process.channel?.unref()

  // Nobody reads the last output. The resulting errors must not interrupt the orderly end.
  process.stdout.on("error", () => {})
  process.stderr.on("error", () => {})
}
