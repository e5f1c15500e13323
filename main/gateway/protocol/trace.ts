/*
 * Writes gateway frames to the debug log if an environment variable asks for it. traceFrame checks
 * that switch first, so an untraced frame costs neither the summary nor the redacted copy.
 */
import { isPlainObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"

/**
 * Keep these in lower case: keys are lowered before the lookup, so `Cookie` matches `cookie`.
 */
const secretKeys = new Set([
  "token",
  "authorization",
  "apikey",
  "api_key",
  "signature",
  "cookie",
  "set-cookie",
  "accesstoken",
  "refreshtoken",
])

export const isWsTraceEnabled = () => process.env.TESSRO_GATEWAY_WS_TRACE === "1"

/**
 * Builds new arrays and plain objects on the way down, because the caller still sends or uses the
 * original frame. Other values are returned as they are.
 */
export function redactTraceValue(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(redactTraceValue)
  if (!isPlainObject(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([key, inner]) => [
      key,
      secretKeys.has(key.toLowerCase()) ? "[redacted]" : redactTraceValue(inner),
    ]),
  )
}

export function summarizeGatewayFrame(frame: unknown) {
  if (!isPlainObject(frame)) return frame === null ? "object" : typeof frame
  switch (frame.type) {
    case "req":
      return `req id=${frame.id ?? "-"} method=${frame.method ?? "-"}`
    case "res":
      // An explicit `ok` wins over what `error` suggests.
      return `res id=${frame.id ?? "-"} ok=${frame.ok ?? !frame.error}`
    case "event":
      return `event ${frame.event ?? "-"}`
  }
  return typeof frame.method === "string" ? `jsonrpc method=${frame.method}` : "unknown gateway frame"
}

export function traceFrame(direction: "send" | "recv", frame: unknown) {
  if (!isWsTraceEnabled()) return
  logger.debug(`[gateway-ws-trace] ${direction}`, {
    summary: summarizeGatewayFrame(frame),
    frame: redactTraceValue(frame),
  })
}
