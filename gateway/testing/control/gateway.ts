/*
 * Installs the hooks through which the control file steers a gateway. SIGTERM is handled here, by
 * replacing `process.emit`.
 */
import { followOffset } from "./clock.ts"
import { playEvents } from "./events.ts"
import { wrapMethods } from "./methods.ts"
import { wrapModels } from "./script.ts"
import { wrapSockets } from "./sockets.ts"
import { testControl } from "./test-control.ts"

export function wrapGateway() {
  wrapSockets()
  wrapMethods()
  wrapModels()
  wrapSignals()
  playEvents()
  followOffset()
}

function wrapSignals() {
  const { emit } = process
  // Returns false, as `emit` does without listeners. The listeners stay registered for a later
  // signal.
  process.emit = ((...args: Parameters<typeof emit>) =>
    String(args[0]) === "SIGTERM" && testControl().ignoreSigterm
      ? false
      : Reflect.apply(emit, process, args)) as typeof emit
}
