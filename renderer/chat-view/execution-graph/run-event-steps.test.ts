import { expect, test } from "vitest"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { projectRunEventSteps } from "./run-event-steps.ts"

const stepsOf = (...events: object[]) => projectRunEventSteps({ events: events as RuntimeEvent[] })
const started = (toolCallId: string, name: string, args: object = {}) => ({
  type: "tool.started",
  toolCallId,
  name,
  args,
})

test("later events of a tool call update its step, including an automatic approval", () => {
  const steps = stepsOf(
    started("fetch", "web_fetch", { url: "https://example.com" }),
    { type: "tool.updated", toolCallId: "fetch", name: "web_fetch" },
    { type: "approval.updated", toolCallId: "fetch", resolution: "auto-allowed" },
    { type: "command.output", toolCallId: "fetch", output: "<html>", phase: "end" },
    { type: "tool.completed", toolCallId: "fetch", name: "web_fetch", isError: true },
  )
  expect(steps).toMatchObject([
    {
      id: "fetch",
      status: "error",
      detail: '{\n  "url": "https://example.com"\n}',
      url: "https://example.com",
      approvalResolution: "auto-allowed",
    },
    { id: "fetch:output", label: "Command output", status: "completed", detail: "<html>" },
  ])
})

test("the step of a fallback model names the model", () => {
  const model = "small (Acme)"
  const ended = { type: "tool.completed", toolCallId: "1", name: "ask", result: { content: [] } }
  expect(stepsOf(started("1", "ask", { model }), ended)).toMatchObject([{ detail: model }])
})

test("the steps of a delegated agent are nested below the step that started it", () => {
  const steps = stepsOf(
    started("1", "read"),
    started("2", "sessions_spawn", { message: "Ask the reviewer to look" }),
    started("3", "exec"),
    started("4", "sessions_yield"),
    started("5", "exec"),
  )
  expect(steps.map(({ label, depth, parentId }) => [label, depth, parentId])).toEqual([
    ["read", 1, "agent-run"],
    ["sessions_spawn", 1, "agent-run"],
    ["reviewer run", 2, "2"],
    ["exec", 3, "2:branch"],
    ["sessions_yield", 3, "2:branch"],
    ["exec", 1, "agent-run"],
  ])
})
