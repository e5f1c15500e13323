const { promise, resolve } = Promise.withResolvers<void>()

/** Resolves when the gateway is told to stop. */
export const stopRequested = promise

let stopping = false
export const isStopping = () => stopping

export function requestStop() {
  stopping = true
  resolve()
}

export function stopOnSignals() {
  for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => requestStop())
}
