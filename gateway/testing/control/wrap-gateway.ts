/*
 * Ties the gateway to the control file in two ways: wrapped sockets, methods, models and signals
 * consult it when used, while events and the clock offset are polled. Call it once, since a second
 * call would wrap the wrappers and double the timers.
 */
import { followClockOffset } from "./follow-clock-offset.ts"
import { playEvents } from "./play-events.ts"
import { wrapModels } from "./scripted-model.ts"
import { testControl } from "./test-control.ts"
import { wrapMethods } from "./wrap-methods.ts"
import { wrapSockets } from "./wrap-sockets.ts"

/** Makes the running gateway follow the control file: see `TestControl`. */
export function wrapGateway() {
  wrapSockets()
  wrapMethods()
  wrapModels()
  wrapSignals()
  playEvents()
  followClockOffset()
}

function wrapSignals() {
  const { emit } = process
  process.emit = ((...args: Parameters<typeof emit>) =>
    String(args[0]) === "SIGTERM" && testControl().ignoreSigterm
      ? false
      : Reflect.apply(emit, process, args)) as typeof emit
}
