/*
 * Checks how history errors are classified and retried, how truncated texts are completed, and
 * where a scheduled task's messages are read. The rules are called directly with plain values. The
 * tests that read from disk set the answers of a fake host, and change them midway to reach the
 * next fallback.
 */
import { expect, test, vi } from "vitest"
import { fakeHost } from "../../../core/stores/testing/fake-host.ts"
import { classifyHistoryError } from "./error-kinds.ts"
import { historyLoadingTimeout, shouldRetryHistoryLoad } from "./load-rules.ts"
import { localHistoryFallback } from "./read-stored-messages.ts"
import { repairTruncatedContent, repairTruncatedHistory } from "./truncation.ts"

/**
 * With 64 characters this just reaches the length from which a truncated text is completed even if
 * the start differs.
 */
const long = "x".repeat(64)

test.each([
  ["Error: Gateway is not yet ready", "gateway_startup"],
  ["RPC timeout: chat.history", "timeout"],
  ["Gateway connection closed (1006)", "gateway_unavailable"],
  ["No such session", undefined],
])("classifies the history error: %s", (text, kind) => expect(classifyHistoryError(text)).toBe(kind))

test.each([
  [{ state: "running", connectedAt: 30_000 }, "timeout", false],
  [{ state: "running", connectedAt: 80_000 }, "timeout", true],
  [{ state: "running" }, "timeout", true],
  [{ state: "starting" }, "timeout", true],
  [{ state: "stopped" }, "gateway_startup", true],
  [{ state: "stopped" }, "timeout", false],
  [{ state: "starting" }, undefined, false],
] as const)("with the gateway %j, a load that failed with %s is retried: %s", (status, kind, repeats) => {
  // With now at 100,000 and a window of 65,000 ms, a connection made at 30,000 is too old (70,000
  // ms), while one made at 80,000 still counts (20,000 ms).
  expect(shouldRetryHistoryLoad({ port: 1, ...status }, kind, 100_000)).toBe(repeats)
})

test("the loading indicator of a cold load lasts as long as all its retries may take", () => {
  // Five requests of 35,000 ms, waits of 14,800 ms between them and 2000 ms to spare make 191,800.
  expect(historyLoadingTimeout(true)).toBe(191_800)
})

test.each([
  ["Hello\n...(truncated)...", "Hello, world", "Hello, world"],
  ["Hello…(truncated)…", "Good evening", "Hello…(truncated)…"],
  [`${long}...(truncated)...`, `Changed ${long} and more`, `Changed ${long} and more`],
  ["Hello", "Hello, world", "Hello"],
  ["He...(truncated)...", "Hello...(truncated)...", "He...(truncated)..."],
])("the truncated text %s is repaired from %s only if they match", (current, full, result) =>
  expect(repairTruncatedContent(current, full)).toBe(result),
)

test("truncated messages are restored from disk, the others stay the same objects", async () => {
  const whole = { id: "2", role: "assistant", content: [{ type: "text", text: "The whole answer" }] }
  const host = fakeHost()
  host.responses["sessions.history"] = { success: true, messages: [whole] }
  const question = { id: "1", role: "user", content: "?" }
  const cut = { ...whole, content: [{ type: "text", text: "The\n...(truncated)..." }] }
  const repaired = await repairTruncatedHistory("s", [question, cut], 50)
  expect(repaired).toEqual([question, whole])
  // The identity matters here, not just equal content: an untouched message must not be copied.
  expect(repaired[0]).toBe(question)

  // From here on the disk read fails and logs a warning, so only the shown messages passed as the
  // last argument can complete the text.
  vi.spyOn(console, "warn").mockImplementation(() => {})
  host.responses["sessions.history"] = new Error("gone")
  expect(await repairTruncatedHistory("s", [cut], 50, [whole])).toEqual([whole])
})

test("a scheduled task's chat is read from its transcript, or else from its run log", async () => {
  const transcript = [{ id: "1", role: "user", content: "Which of them is late?" }]
  const logged = [{ id: "cron-run-1", role: "assistant", content: "Done" }]
  const host = fakeHost()
  host.responses["cron.sessionHistory"] = { messages: logged }
  const read = () => localHistoryFallback("agent:main:cron:job")
  host.responses["sessions.history"] = { success: true, messages: transcript }
  expect(await read()).toEqual(transcript)
  // A failed transcript read counts as empty for a scheduled task, which leads on to the run log.
  host.responses["sessions.history"] = { success: false, error: "Transcript not found" }
  expect(await read()).toEqual(logged)
})
