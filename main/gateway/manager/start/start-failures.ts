import { textOf } from "../../../core/text-of.ts"

const invalidConfig = [
  /\binvalid config\b/i,
  /\bconfig invalid\b/i,
  /\bunrecognized key\b/i,
  /\brun:?\s*(?:["']\s*)?brantlix doctor --fix\b/i,
]

const transient = [
  /WebSocket closed before handshake/i,
  /ECONNREFUSED/i,
  /Gateway process exited before becoming ready/i,
  /Timed out waiting for connect\.challenge/i,
  /Connect handshake timeout/i,
  /gateway starting/i,
  /Port \d+ still occupied after \d+ms/i,
  // Two users have started the application at the same time. The next attempt takes another port.
  /Another user of this machine/i,
]

const notRetryable = [
  /Brantlix package not found at:/i,
  /Brantlix package found but dist is missing at:/i,
  /Brantlix entry script not found at:/i,
  /Brantlix legacy state repair failed:/i,
]

/** The exit codes of a process that Windows couldn't initialise. */
const windowsInitCodes = new Set([0xc0000142, 0xc000026b])

const matches = (patterns: RegExp[], text: string) => patterns.some(pattern => pattern.test(text))

const isInvalidConfigText = (text: string) => matches(invalidConfig, text.trim())

const isTransientStartupError = (error: unknown) => matches(transient, textOf(error))

export const isGatewayStartingError = (error: unknown) =>
  error instanceof Error && /gateway starting/i.test(error.message)

export function detectWindowsProcessInitFailure(error: unknown) {
  const [, code] =
    /Gateway process exited before becoming ready \(code=(0x[\da-f]+|\d+)\)/i.exec(textOf(error)) ?? []
  const exitCode = Number(code)
  return windowsInitCodes.has(exitCode) ? { code: "windows-process-init" as const, exitCode } : undefined
}

/** Whether a later start may succeed without anything being fixed first. */
export const isRetryableStartupError = (error: unknown) =>
  !detectWindowsProcessInitFailure(error) && !matches(notRetryable, textOf(error))

interface StartupFailure {
  startupError: unknown
  startupStderrLines: readonly string[]
  configRepairAttempted: boolean
  attempt: number
  maxAttempts: number
}

export function classifyStartupFailure(failure: StartupFailure): "repair" | "retry" | "fail" {
  const { startupError, startupStderrLines, configRepairAttempted, attempt, maxAttempts } = failure
  const isConfigRefused = [textOf(startupError), ...startupStderrLines].some(isInvalidConfigText)
  if (!configRepairAttempted && isConfigRefused) return "repair"
  return attempt < maxAttempts && isTransientStartupError(startupError) ? "retry" : "fail"
}
