import { isPlainObject } from "../../../common/plain-object.ts"
import { openFailure } from "./checks.ts"
import { helperTimeoutMs, maxHelperOutputBytes } from "./helper.ts"
import type { System } from "./types.ts"

/**
 * Opens a file with the helper for Windows, which finds the program first and reports that it is ready. Only then is
 * the file checked again and its path sent, to leave as little time as possible between the check and the opening (a
 * race).
 */
export function openThroughHelper(
  start: () => ReturnType<System["spawn"]>,
  currentPath: () => Promise<string>,
): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  let helper: ReturnType<System["spawn"]>
  try {
    helper = start()
  } catch {
    return Promise.reject(openFailure("helper-start-failed"))
  }
  let state: "started" | "ready" | "invoked" | "settled" = "started"
  let hasExited = false
  let received = ""
  let bytes = 0

  const settle = (error?: Error) => {
    if (state === "settled") return
    state = "settled"
    clearTimeout(timer)
    if (error && !hasExited) helper.kill()
    if (error) reject(error)
    else resolve()
  }
  const fail = (code: string) => settle(openFailure(code))
  const timer = setTimeout(fail, helperTimeoutMs, "helper-timeout")

  const invoke = async () => {
    try {
      const path = await currentPath()
      if (state !== "ready") return
      helper.stdin.end(`${JSON.stringify({ command: "invoke", path })}\n`)
      state = "invoked"
    } catch (error) {
      settle(error instanceof Error ? error : openFailure("revalidation-failed"))
    }
  }

  const count = (chunk: Buffer) => {
    bytes += chunk.length
    if (bytes > maxHelperOutputBytes) fail("helper-output-limit")
  }
  helper.stderr.on("data", count)
  helper.stdout.on("data", (chunk: Buffer) => {
    count(chunk)
    if (state === "settled") return
    if (state !== "started") return fail("helper-protocol")
    received += chunk
    const end = received.indexOf("\n")
    if (end < 0) return
    if (!isReady(received.slice(0, end)) || received.slice(end).trim()) return fail("helper-protocol")
    state = "ready"
    invoke()
  })
  helper.stdin.on("error", () => fail("helper-stdin"))
  helper.on("error", () => fail("helper-start-failed"))
  helper.on("exit", code => {
    hasExited = true
    if (code === 0 && state === "invoked") settle()
    else fail(state === "started" ? "unknown-handler" : "helper-failed")
  })
  return promise
}

function isReady(line: string): boolean {
  try {
    const message: unknown = JSON.parse(line)
    return isPlainObject(message) && message.ready === true && Object.keys(message).length === 1
  } catch {
    return false
  }
}
