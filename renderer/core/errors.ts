/** Phrases by which errors are classified, since the page gets only their messages. The first match decides. */
const rules = [
  [
    "CHANNEL_UNAVAILABLE",
    ["invalid ipc channel", "no handler registered", "window is not defined", "unsupported"],
  ],
  ["AUTH_INVALID", ["invalid authentication", "unauthorized", "auth failed", "401"]],
  ["TIMEOUT", ["timeout", "timed out", "abort"]],
  ["RATE_LIMIT", ["rate limit", "429"]],
  ["PERMISSION", ["permission", "forbidden", "denied", "403"]],
  ["NETWORK", ["network", "fetch", "econnrefused", "econnreset", "enotfound"]],
  ["GATEWAY", ["gateway"]],
  ["CONFIG", ["config", "invalid", "validation", "400"]],
] as const

export type AppErrorCode = (typeof rules)[number][0] | "UNKNOWN"
export type ErrorDetails = Record<string, unknown>

export class AppError extends Error {
  readonly code: AppErrorCode
  readonly details?: ErrorDetails

  constructor(code: AppErrorCode, message: string, cause?: unknown, details?: ErrorDetails) {
    super(message, cause === undefined ? undefined : { cause })
    this.name = "AppError"
    this.code = code
    if (details) this.details = details
  }
}

export function classifyAppError(message: string): AppErrorCode {
  const text = message.toLowerCase()
  return rules.find(([, phrases]) => phrases.some(phrase => text.includes(phrase)))?.[0] ?? "UNKNOWN"
}

export function toAppError(error: unknown, details?: ErrorDetails): AppError {
  if (error instanceof AppError) {
    const merged = error.details || details ? { ...error.details, ...details } : undefined
    return new AppError(error.code, error.message, error.cause ?? error, merged)
  }
  const message = errorMessage(error)
  return new AppError(classifyAppError(message), message, error, details)
}

export const errorMessage = (error: unknown) => (error instanceof Error ? error.message : String(error))

const sentences: Partial<Record<AppErrorCode, string>> = {
  AUTH_INVALID: "Authentication failed. Check API key or login session and retry.",
  TIMEOUT: "Request timed out. Please retry.",
  RATE_LIMIT: "Too many requests. Please wait and try again.",
  PERMISSION: "Permission denied. Check your configuration and retry.",
  CHANNEL_UNAVAILABLE: "Service channel unavailable. Retry after restarting the app or gateway.",
  NETWORK: "Network error. Please verify connectivity and retry.",
  CONFIG: "Configuration is invalid. Please review settings.",
  GATEWAY: "Gateway is unavailable. Start or restart the gateway and retry.",
}

/** Returns a sentence that says what to do, for failures of the application's own tools. */
export function describeAppError(error: unknown): string {
  const { code, message } = toAppError(error)
  return sentences[code] ?? (message || "Unexpected error occurred.")
}
