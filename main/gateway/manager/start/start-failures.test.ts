import { expect, it } from "vitest"
import { OtherUsersPortError } from "../../process/port-listeners-linux.ts"
import {
  classifyStartupFailure,
  detectWindowsProcessInitFailure,
  isRetryableStartupError,
} from "./start-failures.ts"

const refused = new Error("connect ECONNREFUSED 127.0.0.1:18789")

it.for<[error: Error, stderr: string[], configRepairAttempted: boolean, attempt: number, outcome: string]>([
  [refused, ["Unrecognized key: foo"], false, 3, "repair"],
  [refused, ['Please run: " brantlix doctor --fix"'], false, 1, "repair"],
  [refused, ["Unrecognized key: foo"], true, 1, "retry"],
  [refused, [], false, 3, "fail"],
  [new Error("Port 18789 still occupied after 30000ms"), [], false, 2, "retry"],
  [new OtherUsersPortError(), [], false, 1, "retry"],
  [new Error("gateway token mismatch"), [], false, 1, "fail"],
])(
  "the error %s with the output %o (repaired: %s, attempt %i) leads to: %s",
  ([startupError, startupStderrLines, configRepairAttempted, attempt, outcome]) => {
    const failure = { startupError, startupStderrLines, configRepairAttempted, attempt, maxAttempts: 3 }
    expect(classifyStartupFailure(failure)).toBe(outcome)
  },
)

it.for<[error: string, exitCode: number | undefined, retryable: boolean]>([
  ["Gateway process exited before becoming ready (code=3221225794)", 3221225794, false],
  ["Gateway process exited before becoming ready (code=0xc0000142)", 3221225794, false],
  ["Gateway process exited before becoming ready (code=1)", undefined, true],
  ["Gateway process exited before becoming ready (code=null)", undefined, true],
  ["Brantlix entry script not found at: /x", undefined, false],
])("recognises whether a failed start can be retried: %s", ([message, exitCode, retryable]) => {
  const error = new Error(message)
  expect(detectWindowsProcessInitFailure(error)?.exitCode).toBe(exitCode)
  expect(isRetryableStartupError(error)).toBe(retryable)
})
