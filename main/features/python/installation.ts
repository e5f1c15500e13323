import type { PythonReset } from "../../../common/host/uv.ts"
import type { UvBinary } from "./find-uv.ts"
import { resetManagedPython } from "./reset-python.ts"
import { setupManagedPython } from "./setup-python.ts"

/**
 * Only one installation or reset runs at a time (a lock): two installations would write into the same folder, and a
 * reset would remove what an installation writes.
 */
let installation: { stop: AbortController; done: Promise<void> } | undefined
let reset: Promise<PythonReset> | undefined

/** Starts an installation. If one is running, returns its promise instead. */
export function installPython(getUv: (signal: AbortSignal) => Promise<UvBinary>): Promise<void> {
  installation ??= beginInstallation(getUv)
  return installation.done
}

function beginInstallation(getUv: (signal: AbortSignal) => Promise<UvBinary>) {
  const stop = new AbortController()
  const run = async () => {
    await reset?.catch(() => {})
    await setupManagedPython(await getUv(stop.signal), stop.signal)
  }
  const done = run().finally(() => {
    installation = undefined
  })
  return { stop, done }
}

export const isInstalling = () => installation !== undefined

export async function stopInstallation(): Promise<void> {
  installation?.stop.abort(new Error("The installation of Python was stopped."))
  await installation?.done.catch(() => {})
}

export function resetPython(): Promise<PythonReset> {
  reset ??= resetManagedPython().finally(() => {
    reset = undefined
  })
  return reset
}
