import { expect, test } from "vitest"
import { agentIdFromSessionKey, parseCronSessionKey } from "./session-keys.ts"

test.each([
  ["agent:ops:cron:nightly", { agentId: "ops", jobId: "nightly" }],
  ["agent:ops:cron:nightly:run:7", { agentId: "ops", jobId: "nightly", runSessionId: "7" }],
  ["agent::cron:j", { agentId: "main", jobId: "j" }],
  ["agent:ops:cron:nightly:run:", null],
  ["agent:ops:cron:nightly:run", null],
  ["agent:ops:cron", null],
  ["agent:ops:main", null],
  ["ops:cron:nightly", null],
])("recognises whether a session key belongs to a scheduled task: %s", (key, parsed) =>
  expect(parseCronSessionKey(key)).toEqual(parsed),
)

test("a session key without an agent belongs to the main agent", () => {
  expect(["agent:ops:main", "agent::main", "main"].map(agentIdFromSessionKey)).toEqual([
    "ops",
    "main",
    "main",
  ])
})
