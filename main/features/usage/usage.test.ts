import { utimesSync } from "node:fs"
import { expect, it } from "vitest"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { parseTranscriptUsage } from "./parse-transcript.ts"
import { createUsageHostService, legacyTokenHistory } from "./token-history.ts"

const home = temporaryHome()
const ids = { sessionId: "s", agentId: "main" }

const reply = (usage: unknown, timestamp = "2026-01-01T09:00:00.000Z", fields: object = {}) =>
  JSON.stringify({
    type: "message",
    timestamp,
    message: { role: "assistant", model: "m", usage, ...fields },
  })

const none = { inputTokens: 0, outputTokens: 0, cacheReadTokens: 0, cacheWriteTokens: 0, totalTokens: 0 }

it.each([
  [
    { prompt_tokens: 10, completion_tokens: " 5 " },
    { usageStatus: "available", ...none, inputTokens: 10, outputTokens: 5, totalTokens: 15 },
  ],
  [
    { input: "", input_tokens: 7, total: 9 },
    { usageStatus: "available", ...none, inputTokens: 7, totalTokens: 9 },
  ],
  [{ cost: { total: 0.02 } }, { usageStatus: "available", ...none, costUsd: 0.02 }],
  [{}, { usageStatus: "missing", ...none }],
  [null, { usageStatus: "error", ...none }],
])("parses the token usage %j", (usage, counts) => {
  expect(parseTranscriptUsage(reply(usage), ids)).toEqual([
    { timestamp: "2026-01-01T09:00:00.000Z", ...ids, model: "m", ...counts },
  ])
})

it("lists replies and tool results that used a model, latest first", () => {
  const content = [
    { type: "thinking", thinking: "Hm." },
    { type: "text", text: " Done. " },
  ]
  const details = { usage: { input: 1 }, externalContent: { provider: "search" }, content: "Found" }
  const lines = [
    reply({ input: 3 }, "2026-01-01T09:00:00.000Z", { content }),
    reply(undefined),
    "{ cut",
    JSON.stringify({ message: { role: "assistant", usage: { input: 1 } } }),
    JSON.stringify({ timestamp: 5, message: { role: "toolResult", provider: "p", modelRef: "r", details } }),
  ]
  expect(parseTranscriptUsage(lines.join("\r\n"), ids)).toMatchObject([
    { timestamp: 5, provider: "search", model: "r", content: "Found", inputTokens: 1 },
    { content: "Hm.\n\nDone.", inputTokens: 3 },
  ])
})

it("the history covers every agent's sessions, even reset and deleted ones, up to the limit", async () => {
  const at = (minute: number) => `2026-01-01T09:0${minute}:00.000Z`
  const files = {
    "main/sessions/a.jsonl": [1, 2],
    "main/sessions/b.jsonl.reset.2026-01-01": [3],
    "left/sessions/c.deleted.jsonl": [4, 5, 6],
  }
  for (const [name, minutes] of Object.entries(files)) {
    const path = `.brantlix/agents/${name}`
    home.write(path, minutes.map(minute => reply({ input: minute }, at(minute))).join("\n"))
    utimesSync(home.path(path), minutes[0]!, minutes[0]!)
  }
  home.write(".brantlix/agents/main/sessions/sessions.json", {})
  const { recentTokenHistory } = createUsageHostService()
  const found = async (payload: unknown, ask: (payload: never) => unknown = recentTokenHistory) =>
    ((await ask(payload as never)) as { inputTokens: number }[]).map(entry => entry.inputTokens)

  expect(await recentTokenHistory({})).toMatchObject([
    ...[6, 5, 4].map(inputTokens => ({ inputTokens, agentId: "left", sessionId: "c" })),
    { agentId: "main", sessionId: "b" },
    ...[2, 1].map(inputTokens => ({ inputTokens, sessionId: "a" })),
  ])
  expect(await found({ limit: "2.7" })).toEqual([6, 5])
  expect(await found(0)).toEqual([6])
  expect(await found(4)).toEqual([6, 5, 4, 3])
  expect(await found("many")).toHaveLength(6)
  expect(await found({ limit: 2.7 }, legacyTokenHistory)).toEqual([6, 5])
  expect(await found("2.7", legacyTokenHistory)).toHaveLength(6)
})
