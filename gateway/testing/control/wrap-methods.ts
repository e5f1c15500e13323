/*
 * Puts a function in front of the gateway's methods that reads the control file at each call. It
 * first decides on refusals, then applies the method's scripted entry, and otherwise passes the
 * call on.
 */
import { setTimeout as wait } from "node:timers/promises"
import { wrapCalls } from "../../server/methods.ts"
import { serverState } from "../../server/server-state.ts"
import { hold, testControl } from "./test-control.ts"

/**
 * Counts for the whole process: with `starting: 2`, two connects fail and the third goes through.
 */
let refusedStarts = 0

/** Wraps the gateway's methods, so that a test can delay, replace or reject their responses. */
export function wrapMethods() {
  wrapCalls(next => async (name, params, connection) => {
    const { methods, starting = 0, unknownShutdown } = testControl()
    if (name === "connect" && serverState.ready && refusedStarts < starting) {
      refusedStarts++
      throw new Error("gateway starting, try again in a moment")
    }
    if (name === "shutdown" && unknownShutdown) throw new Error("unknown method: shutdown")
    const scripted = connection.client ? methods?.[name] : undefined
    // The steps combine: a delay with an error waits first, then throws.
    if (scripted?.delayMs) await wait(scripted.delayMs)
    if (scripted?.hold) await hold(scripted.hold)
    if (scripted?.error) throw new Error(scripted.error)
    // Tests for the key, so that a scripted null or false also replaces the response.
    if (scripted && "response" in scripted) return scripted.response
    return await next(name, params, connection)
  })
}
