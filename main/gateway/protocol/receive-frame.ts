import { isPlainObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { dispatchGatewayEvent, dispatchGatewayNotification } from "./dispatch-event.ts"
import { isEvent, isLegacyNotification, isLegacyResponse, isResponse } from "./frames.ts"
import type { GatewayEmitter } from "./manager-events.ts"
import { type PendingRequests, rejectPending, resolvePending } from "./pending-requests.ts"

const errorMessageIn = (error: unknown) =>
  isPlainObject(error) && typeof error.message === "string" && error.message ? error.message : undefined

/** Passes a frame on to the call that waits for it or to the listeners of its event, otherwise as a "message" event. */
export function receiveFrame(manager: GatewayEmitter, pending: PendingRequests, frame: unknown) {
  if (!isPlainObject(frame)) {
    logger.debug("Received non-object Gateway message")
    return
  }
  if (isResponse(frame)) {
    const failed = frame.ok === false || Boolean(frame.error)
    const taken = failed
      ? rejectPending(
          pending,
          frame.id,
          new Error(
            errorMessageIn(frame.error) ?? (frame.error ? JSON.stringify(frame.error) : "Unknown error"),
          ),
        )
      : resolvePending(pending, frame.id, frame.payload ?? frame)
    if (taken) return
  }
  if (isEvent(frame)) {
    dispatchGatewayEvent(manager, frame.event, frame.payload)
    return
  }
  if (isLegacyResponse(frame) && pending.has(String(frame.id))) {
    const { error } = frame
    const text = isPlainObject(error) ? (errorMessageIn(error) ?? JSON.stringify(error)) : String(error)
    if (error) rejectPending(pending, String(frame.id), new Error(text))
    else resolvePending(pending, String(frame.id), frame.result)
    return
  }
  if (isLegacyNotification(frame)) {
    dispatchGatewayNotification(manager, frame)
    return
  }
  manager.emit("message", frame)
}
