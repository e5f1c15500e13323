import type { TFunction } from "i18next"
import { expect, test } from "vitest"
import type { RunRecord } from "../../chat-state/types.ts"
import { runStatusOf } from "./run-status.ts"

const t = ((key: string) => key.replace("executionGraph.", "")) as unknown as TFunction<"chat">

test.each<[Partial<RunRecord>, string | undefined]>([
  [{ status: "running" }, undefined],
  [{ status: "completed" }, undefined],
  [{ status: "completed", verificationFailures: ["an earlier round"] }, undefined],
  [
    { status: "completed", completionEvidence: [{ kind: "output_file_path", value: "/a" }] },
    "completedWithEvidence",
  ],
  [{ status: "blocked", taskPhase: "verifying" }, "blocked"],
  [{ status: "aborted", taskPhase: "verifying" }, undefined],
  [{ status: "running", taskPhase: "continuing" }, "continuing"],
])("the run %j has the status label %s", (run, expected) => {
  expect(runStatusOf({ runId: "1", status: "", events: [], ...run }, t)?.label).toBe(expected)
})
