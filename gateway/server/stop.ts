import { testControl } from "../config/test-control.ts"

const { promise, resolve } = Promise.withResolvers<void>()

/** Resolves when the program was told to end. */
export const stopRequested = promise

let stopping = false
export const isStopping = () => stopping

export function requestStop() {
  stopping = true
  resolve()
}

export function stopOnSignals() {
  process.on("SIGINT", () => requestStop())
  process.on("SIGTERM", () => {
    if (!testControl().ignoreSigterm) requestStop()
  })
}
