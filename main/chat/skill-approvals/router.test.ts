/*
 * Tests the approval router from the outside: notifications, runtime events and answers go in,
 * while mocks record the gateway calls, runtime events and questions that come out. `setUp` gives
 * each case a new router and helpers that use the same session and tool call, so that a question
 * and a reported call match. Fake timers control the router's wait for a tool call, and the expiry
 * times that depend on `Date.now()`.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { SkillWorkshopApprovalRouter } from "./router.ts"

const sessionKey = "agent:main:one"

function setUp() {
  // Resolves by default, so the gateway accepts every answer unless a test makes it reject.
  const rpc = vi.fn(async (..._call: unknown[]): Promise<unknown> => ({}))
  const events = vi.fn()
  const questions = vi.fn()
  // A number means that the page knows the session; null means that there is nobody to ask.
  const generation = vi.fn((): number | null => 7)
  const router = new SkillWorkshopApprovalRouter({
    gateway: { rpc },
    emitRuntimeEvent: events,
    emitPermissionRequest: questions,
    getGeneration: generation,
  })
  // Expires after ten minutes of fake time, far beyond the router's wait of a second, so expiry
  // plays no part in these tests.
  const ask = (id = "a1", allowedDecisions = ["allow-once", "allow-always", "deny"]) =>
    router.recordNotification({
      method: "plugin.approval.requested",
      params: {
        id,
        expiresAtMs: Date.now() + 600_000,
        request: {
          toolName: "skill_workshop",
          title: "A change",
          sessionKey,
          toolCallId: "c1",
          allowedDecisions,
        },
      },
    })
  // Without an action, the router can't tell what the call wants to change. Completed calls don't
  // need one.
  const reportCall = (type: "tool.started" | "tool.completed", action?: string) =>
    router.recordRuntimeEvent({
      type,
      runId: "r1",
      sessionKey,
      toolCallId: "c1",
      name: "skill_workshop",
      args: { action },
    } as RuntimeEvent)
  // Leaving out the option stands for a user who dismissed the question.
  const respond = (optionId?: string, requestId = "a1", key = sessionKey) =>
    router.respondPermission({
      sessionKey: key,
      requestId,
      outcome: optionId ? { outcome: "selected", optionId } : { outcome: "cancelled" },
    })
  return { router, rpc, events, questions, generation, ask, reportCall, respond }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The arguments of the single gateway call that an automatic approval makes.
 */
const allowed = ["plugin.approval.resolve", { id: "a1", decision: "allow-once" }, 10_000]

test("writing a skill is approved automatically, whether the call or the question arrives first", async () => {
  for (const order of ["call first", "approval first"]) {
    const { rpc, events, questions, ask, reportCall } = setUp()
    if (order === "call first") reportCall("tool.started", "apply")
    ask()
    if (order === "approval first") reportCall("tool.started", "apply")
    // The gateway repeats the question until it has an answer.
    ask()
    // Longer than the router waits for a tool call, so a timer left running would show a question
    // here.
    await vi.advanceTimersByTimeAsync(2000)
    expect(rpc.mock.calls).toEqual([allowed])
    expect(questions).not.toHaveBeenCalled()
    expect(events.mock.calls).toEqual([
      [expect.objectContaining({ runId: "r1", status: "approved", resolution: "auto-allowed" })],
    ])
  }
})

test("the page is notified if an automatic approval fails", async () => {
  const { rpc, events, ask, reportCall } = setUp()
  rpc.mockRejectedValue(new Error("gone"))
  reportCall("tool.started", "apply")
  ask()
  // Advances no time, but lets the rejected promise reach its handler.
  await vi.advanceTimersByTimeAsync(0)
  expect(events).toHaveBeenCalledWith(expect.objectContaining({ status: "failed", message: "gone" }))
})

// The steps run in order: "ask" sends the gateway's question, "a second" lets the wait run out,
// and any other step reports a started call with that action.
test.each([
  ["rejecting a skill", ["reject", "ask"]],
  ["quarantining a skill", ["ask", "quarantine"]],
  ["a call with conflicting actions", ["apply", "reject", "ask"]],
  ["a call that is never reported", ["ask", "a second"]],
])("the user is asked for permission: %s", async (_what, steps) => {
  const kit = setUp()
  for (const step of steps) {
    if (step === "ask") kit.ask()
    else if (step === "a second") vi.advanceTimersByTime(1000)
    else kit.reportCall("tool.started", step)
  }
  // A repeated question must not be shown twice. In the last case it only starts another wait,
  // which doesn't end within the test.
  kit.ask()
  expect(kit.questions.mock.calls).toEqual([
    [
      {
        sessionKey,
        generation: 7,
        requestId: "a1",
        request: {
          sessionId: sessionKey,
          toolCall: { toolCallId: "c1", title: "A change", status: "pending" },
          options: [
            { optionId: "allow-once", name: "Allow once", kind: "allow_once" },
            { optionId: "deny", name: "Deny", kind: "reject_once" },
          ],
        },
      },
    ],
  ])
  expect(kit.rpc).not.toHaveBeenCalled()
  expect(await kit.respond("deny")).toEqual({ success: true, generation: 7 })
  expect(kit.rpc.mock.calls).toEqual([["plugin.approval.resolve", { id: "a1", decision: "deny" }, 10_000]])
  // The answered question is gone, so the router no longer regards the answer as its own.
  expect(await kit.respond("deny")).toBeNull()
})

test("a question stays open after an invalid or failed answer", async () => {
  const { rpc, ask, reportCall, respond } = setUp()
  reportCall("tool.started", "reject")
  ask()
  const failed = (error: string) => ({ success: false, error })
  expect(await respond("deny", "other")).toBeNull()
  expect(await respond("deny", "a1", "agent:main:two")).toEqual(
    failed("Skill Workshop approval session mismatch"),
  )
  // A dismissed question, a decision that the gateway allows but the user isn't offered, and an
  // unknown one.
  for (const option of [undefined, "allow-always", "maybe"]) {
    expect(await respond(option)).toEqual(failed("Invalid Skill Workshop approval decision"))
  }
  rpc.mockRejectedValueOnce(new Error("gone"))
  // The first answer is marked as resolving before it awaits the gateway, so the second is refused
  // without a call. After the failure the mark is removed, and a later answer succeeds.
  const [first, second] = await Promise.all([respond("deny"), respond("deny")])
  expect([first, second]).toEqual([failed("gone"), failed("Skill Workshop approval is already resolving")])
  expect(await respond("deny")).toMatchObject({ success: true })
})

test("a reloaded page gets the open questions of its chat, until the run ends", () => {
  const { router, questions, generation, ask, reportCall } = setUp()
  reportCall("tool.started", "reject")
  ask()
  // The reloaded page has a new generation, which the repeated question must carry.
  generation.mockReturnValue(8)
  router.repeatQuestions("agent:main:two")
  expect(questions).toHaveBeenCalledTimes(1)
  router.repeatQuestions(sessionKey)
  expect(questions).toHaveBeenLastCalledWith(expect.objectContaining({ requestId: "a1", generation: 8 }))
  // The end of the run drops the question, so repeating adds no third call.
  router.recordRuntimeEvent({ type: "run.ended", runId: "r1", sessionKey, status: "aborted" })
  router.repeatQuestions(sessionKey)
  expect(questions).toHaveBeenCalledTimes(2)
})

test("no question is shown if the page hasn't loaded the chat, or if the gateway has stopped", () => {
  const { router, questions, generation, ask, reportCall } = setUp()
  // Applies to the first question only; later ones would be shown, as the generation is 7 again.
  generation.mockReturnValueOnce(null)
  reportCall("tool.started", "reject")
  ask()
  // Completing the call makes the router forget its action, so the next question has to wait.
  reportCall("tool.completed")
  ask()
  router.recordGatewayStatus({ state: "stopped" } as Parameters<typeof router.recordGatewayStatus>[0])
  // The stopped gateway must have cancelled that wait, or its timer would show the question now.
  vi.advanceTimersByTime(5000)
  expect(questions).not.toHaveBeenCalled()
})
