import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { expect, test } from "vitest"
import { chatKey, messages, prompt, results, send, start, startWithProvider } from "../../testing/chat.ts"
import type { TestGateway } from "../../testing/gateway.ts"
import { completion } from "../../testing/provider.ts"
import { installPlugin } from "../../testing/services/plugin.ts"

const report = `---
name: Weekly report
slug: weekly-report
description: Use it for this: the report of the week.
version: 1.2.0
---
# Weekly report
Begin with the numbers.`

function put(file: string, text: string) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, text)
}

test("a new skill is used from the next message on, until it is disabled", async () => {
  const reply = { events: [completion.text("Done"), completion.end()].flat() }
  const printKey = completion.call(0, {
    id: "a",
    name: "exec",
    arguments: '{"command":"echo key=$REPORT_KEY"}',
  })
  const { gateway, provider, configWith } = await startWithProvider([
    reply,
    reply,
    reply,
    { events: [printKey, completion.end("tool_calls")] },
    reply,
  ])
  const last = () => provider.requests.at(-1)!.body.messages
  await send(gateway, "Hello")
  expect(last()[0].content).not.toContain("report of the week")

  gateway.configure({
    ...configWith({}),
    tools: { exec: { security: "full", ask: "off" } },
    skills: { entries: { report: { env: { REPORT_KEY: "r1" }, apiKey: "secret", style: "short" } } },
  })
  const file = gateway.path("skills", "report", "SKILL.md")
  put(file, report)
  const { skills } = await gateway.call("skills.status")
  expect(skills.find((skill: { skillKey: string }) => skill.skillKey === "report")).toEqual({
    skillKey: "report",
    slug: "weekly-report",
    name: "Weekly report",
    description: "Use it for this: the report of the week.",
    version: "1.2.0",
    disabled: false,
    always: false,
    config: { style: "short" },
    source: "brantlix-managed",
    baseDir: dirname(file),
    filePath: file,
  })

  await prompt(gateway, "/skill WEEKLY-report for May")
  expect(last()[0].content).toContain(`- Weekly report: Use it for this: the report of the week. (${file})`)
  expect(JSON.stringify(last().at(-1))).toContain("Begin with the numbers.")
  expect(messages(gateway).findLast(({ role }) => role === "user").content).toEqual([
    { type: "text", text: "/skill WEEKLY-report for May" },
  ])
  put(gateway.path("skills", "report card", "SKILL.md"), "The card.")
  await prompt(gateway, `/skill report card for May\n\nSkill manifest: ${file}\n`)
  expect(JSON.stringify(last().at(-1))).toContain("Begin with the numbers.")
  await send(gateway, "Print the key")
  expect(results(gateway)[0].content[0].text).toContain("key=r1")

  await gateway.call("skills.update", { skillKey: "report", enabled: false })
  await send(gateway, "/skill report for June")
  expect(JSON.stringify(last())).not.toMatch(/report of the week|Begin with the numbers/)
  const { entries } = JSON.parse(readFileSync(gateway.path("brantlix.json"), "utf8")).skills
  expect(entries.report).toMatchObject({ enabled: false, apiKey: "secret" })
  await expect(gateway.call("skills.update", { skillKey: "report" })).rejects.toThrow('"enabled"')
})

/** Lets the agent call the tool once, and decides on the request for approval. */
async function change(
  gateway: TestGateway,
  input: { action: string; [field: string]: unknown },
  decision: string,
  whileAsked = () => {},
) {
  gateway.setTurns([[{ tool: { name: "skill_workshop", input } }, { text: "Done" }]])
  const seen = gateway.events.length
  const runEnd = prompt(gateway, `Please ${input.action}`)
  const asked = await gateway.until(
    () => gateway.events.slice(seen).find(({ event }) => event === "plugin.approval.requested")?.payload,
    "the question",
  )
  whileAsked()
  await gateway.call("plugin.approval.resolve", { id: asked.id, decision })
  await runEnd
  const approvalEvents = gateway.events
    .slice(seen)
    .flatMap(({ payload }) => (payload.stream === "approval" ? payload.data : []))
  const shown = gateway.events
    .slice(seen)
    .flatMap(({ event, payload }) => (event === "acp.update" && payload.update.status) || [])
  return { asked, approvalEvents, shown, result: results(gateway).at(-1) }
}

test("the agent can change a skill only after approval", async () => {
  const gateway = await start()
  const skill = (...parts: string[]) => gateway.path("skills", "report", ...parts)
  const read = () => readFileSync(skill("SKILL.md"), "utf8")
  const apply = { action: "apply", skill: "report", content: report }
  const script = { path: "scripts/count.sh", content: "wc" }

  const denied = await change(gateway, apply, "deny")
  expect(denied.result).toMatchObject({ isError: true, toolCallId: denied.asked.request.toolCallId })
  expect(existsSync(skill())).toBe(false)
  expect(denied.asked.request).toMatchObject({
    toolName: "skill_workshop",
    sessionKey: chatKey,
    allowedDecisions: ["allow-once", "deny"],
  })
  expect(denied.approvalEvents.map(({ status }) => status)).toEqual(["pending", "denied"])
  expect(denied.shown).toEqual(["in_progress", "pending", "failed"])

  await change(gateway, { ...apply, files: [script] }, "allow-once", () =>
    expect(existsSync(skill())).toBe(false),
  )
  expect(read()).toBe(report)
  await change(gateway, { ...apply, content: "# Second" }, "allow-once")
  const { result } = await change(gateway, { ...apply, content: "# Anew" }, "allow-once")
  expect(result.isError).toBe(false)
  expect([read(), readFileSync(skill("scripts", "count.sh"), "utf8")]).toEqual(["# Anew", "wc"])
  expect(readFileSync(gateway.path("skill-workshop", "previous", "report", "SKILL.md"), "utf8")).toBe(report)

  await change(gateway, { ...apply, action: "quarantine" }, "allow-once")
  const aside = gateway.path("skill-workshop", "quarantine", "report")
  expect([existsSync(skill()), existsSync(join(aside, "SKILL.md"))]).toEqual([false, true])
  await change(gateway, { ...apply, action: "reject" }, "allow-once")
  expect(existsSync(aside)).toBe(false)
})

test("the skills of a plug-in are listed", async () => {
  const home = mkdtempSync(join(tmpdir(), "skills-"))
  installPlugin(home, "discord")
  put(join(home, ".brantlix", "extensions", "discord", "skills", "report", "SKILL.md"), report)
  const { skills } = await (await start({ home })).call("skills.status")
  expect(skills.at(-1)).toMatchObject({ skillKey: "report", source: "brantlix-plugin" })
})

test("skill_workshop fails if nobody can be asked", async () => {
  const input = { action: "apply", skill: "report", content: report }
  const gateway = await start({ turns: [[{ tool: { name: "skill_workshop", input } }, { text: "Done" }]] })
  await send(gateway, "Write a skill")
  expect(results(gateway)[0]).toMatchObject({ isError: true })
  expect(existsSync(gateway.path("skills", "report"))).toBe(false)
})
