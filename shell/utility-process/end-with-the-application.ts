const timeToEndMs = 5000

/** The channel closes when the application ends, however that happens. */
export function endWithTheApplication(): void {
  process.once("disconnect", () => {
    setTimeout(() => process.kill(process.pid, "SIGKILL"), timeToEndMs).unref()
    process.kill(process.pid, "SIGTERM")
  })
  // The listener alone would keep short commands alive for ever.
  process.channel?.unref()

  // Nobody reads the output of the last seconds; that must not cut the orderly end short.
  process.stdout.on("error", () => {})
  process.stderr.on("error", () => {})
}
