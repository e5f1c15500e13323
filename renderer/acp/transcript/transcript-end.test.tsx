import { renderToStaticMarkup } from "react-dom/server"
import { beforeAll, expect, test } from "vitest"
import { initTranslations } from "../../core/i18n.ts"
import { sampleTimeline } from "../../dev/sample-chats.ts"
import { TooltipProvider } from "../../ui/tooltip.tsx"
import { addPermissionItem, changeOpenPermission } from "../session/permission-items.ts"
import { groupTimelineTurns } from "../timeline/group-turns.ts"
import type { AcpPermissionItem, AcpTimeline } from "../timeline/types.ts"
import { AcpPermissionCard } from "./permission-card.tsx"
import { RecoveryLine } from "./recovery-line.tsx"
import { RowContentView } from "./row-content.tsx"
import { buildRows } from "./rows.ts"
import { TranscriptContext } from "./transcript-context.ts"

beforeAll(() => initTranslations("en"))

test.each([
  ["yes", "Done", "Allow once"],
  ["no", "Rejected", "Reject"],
])(
  "a permission question answered with %s shows %s and highlights the answer",
  (selectedOptionId, state, answer) => {
    const item: AcpPermissionItem = {
      kind: "permission",
      id: "permission:1",
      requestId: "1",
      title: "Run it?",
      options: [
        { optionId: "yes", name: "Allow once", kind: "allow_once" },
        { optionId: "no", name: "Reject", kind: "reject_once" },
      ],
      status: "selected",
      selectedOptionId,
    }
    const shown = renderToStaticMarkup(<AcpPermissionCard item={item} />)
    expect(shown).toContain(`>${state}<`)
    const marked = shown.split("<button").filter(button => button.includes('aria-pressed="true"'))
    expect(marked).toEqual([expect.stringContaining(`>${answer}<`)])
  },
)

test("a permission question shows its whole command, with long gaps replaced by their length", () => {
  const invisible = "\u00a0\u2800\u3164\u200d"
  const gap = `\n \t${invisible}`.repeat(60) + "\r\n".repeat(61)
  const title = `exec: echo one\n\necho two${gap}rm x;${invisible.repeat(1000)}rm y\n(in ~)`
  const item = { kind: "permission", id: "p", requestId: "1", title, options: [], status: "pending" } as const
  const shown = renderToStaticMarkup(<AcpPermissionCard item={item} />)
  const command = "echo one\n\necho two\n(120 empty lines)\nrm x; (4000 blank characters) rm y"
  expect(shown).toContain(`exec: ${command}\n(in ~)`)
})

test("an interrupted reply says so at its end, in place of its duration", () => {
  const turns = ["One", "Two"].map(prompt => ({ prompt, reply: [{ text: "Half a" }] }))
  const groups = groupTimelineTurns(sampleTimeline({ sessionKey: "agent:main:a", cwd: "/", turns }))
  const ids = groups.flatMap(group => (group.kind === "assistant-turn" ? (group.userMessageId ?? []) : []))
  const rows = buildRows({
    groups,
    timings: Object.fromEntries(
      ids.map(id => [id, { source: "transcript", status: "complete", durationMs: 4000 }]),
    ),
    deliveries: { [ids[1]!]: { status: "failed", error: "chat:acp.runCancelled" } },
    isGroupFolded: () => false,
  })
  const shown = rows.map(row =>
    renderToStaticMarkup(
      <TooltipProvider>
        <RowContentView row={row} />
      </TooltipProvider>,
    ).replace(/<[^>]+>/g, ""),
  )
  const cut = "The response was stopped before completion."
  expect(shown.filter(text => /Took|stopped/.test(text))).toEqual([
    expect.stringContaining("Took 4 sec"),
    expect.stringContaining(cut),
  ])
  expect(shown.at(-1)).toContain(cut)
})

test("a pending permission question stands last, and returns to its place once it is answered", () => {
  const sessionKey = "agent:main:a"
  const timelineOf = (prompt: string) =>
    sampleTimeline({ sessionKey, cwd: "/", turns: [{ prompt, reply: [{ text: "I'll run it." }] }] })
  const [queued] = groupTimelineTurns(timelineOf("Hurry"))
  const request = { sessionId: sessionKey, toolCall: { toolCallId: "t" }, options: [] }
  const open = addPermissionItem(timelineOf("Test it"), {
    sessionKey,
    generation: 1,
    requestId: "1",
    request,
  })
  const kinds = (timeline: AcpTimeline) =>
    buildRows({
      groups: [...groupTimelineTurns(timeline), queued!],
      timings: {},
      deliveries: {},
      isGroupFolded: () => false,
    }).map(({ kind }) => kind)
  expect(kinds(open).slice(-3)).toEqual(["turn-end", "prompt", "permission"])
  const answered = changeOpenPermission(open, "1", { status: "selected" })
  expect(kinds(answered).slice(-3)).toEqual(["permission", "turn-end", "prompt"])
})

test.each([
  ["recovery.blocked", true],
  ["recovery.recovering", false],
] as const)("the recovery line %s offers to continue the run only if it is blocked", (text, canContinue) => {
  const shown = renderToStaticMarkup(
    <TranscriptContext value={{ agentLabel: "", onContinueRun: () => {} }}>
      <RecoveryLine text={text} />
    </TranscriptContext>,
  )
  expect(shown.includes(">Continue execution<")).toBe(canContinue)
})

const times = { sequence: 1, acceptedAt: 0, updatedAt: 0 }

test("the status of a prompt is shown only at its own reply", () => {
  const turns = [{ prompt: "One", reply: [{ text: "Answer" }] }]
  const groups = groupTimelineTurns(sampleTimeline({ sessionKey: "agent:main:a", cwd: "/", turns }))
  const [id] = groups.flatMap(group => (group.kind === "assistant-turn" ? (group.userMessageId ?? []) : []))
  const hasStatus = (runId: string) => {
    const admission = {
      idempotencyKey: "a",
      runId,
      sessionKey: "agent:main:a",
      state: "failed",
      ...times,
    } as const
    const rows = buildRows({ groups, timings: {}, deliveries: {}, isGroupFolded: () => false, admission })
    return rows.some(row => row.kind === "turn-head" && row.admission !== undefined)
  }
  expect([hasStatus(id!), hasStatus("a later one")]).toEqual([true, false])
})

test("a prompt is shown as queued while the gateway has no slot for it", () => {
  const turns = [
    { prompt: "One", reply: [{ text: "Answer" }] },
    { prompt: "Two", reply: [] },
  ]
  const groups = groupTimelineTurns(sampleTimeline({ sessionKey: "agent:main:a", cwd: "/", turns }))
  const waiting = (state: "accepted" | "queued") => {
    const admission = {
      idempotencyKey: "a",
      runId: "a",
      sessionKey: "agent:main:a",
      state,
      ...times,
    } as const
    const rows = buildRows({ groups, timings: {}, deliveries: {}, isGroupFolded: () => false, admission })
    return rows.filter(row => row.kind === "prompt").map(row => row.delivery?.status)
  }
  expect(waiting("accepted")).toEqual([undefined, undefined])
  expect(waiting("queued")).toEqual([undefined, "queued"])
})
