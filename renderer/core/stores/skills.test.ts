import { beforeEach, expect, test, vi } from "vitest"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import type { SkillRecord } from "../../../common/skill-record.ts"
import { trackSkillWorkshopApply } from "./skill-workshop.ts"
import { useSkillsStore } from "./skills.ts"
import { fakeHost } from "./testing/fake-host.ts"

const store = useSkillsStore
const initial = store.getState()
let host: ReturnType<typeof fakeHost>

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  host = fakeHost()
  store.setState(initial, true)
})

const local = (id: string, fields = {}) =>
  ({ id, slug: id, name: id, enabled: true, ...fields }) as SkillRecord

test("the gateway's skills are merged into the list as it is when they arrive", async () => {
  const gateway = Promise.withResolvers<unknown>()
  host.responses["skills.local"] = { success: true, skills: [local("a"), local("b")] }
  host.responses["skills.status"] = gateway.promise
  await expect(store.getState().fetchSkills()).resolves.toBe(true)
  store.getState().setSkills([local("a")])
  gateway.resolve({
    skills: [
      { skillKey: "a", name: "A", disabled: true },
      { skillKey: "b", name: "B" },
    ],
  })
  await expect.poll(() => store.getState().skills.map(({ name }) => name)).toEqual(["A"])
  expect(store.getState().skills[0]?.enabled).toBe(false)
})

test("disabling a skill isn't undone by a list that was requested before", async () => {
  const { responses, sent } = host
  const first = { local: Promise.withResolvers<unknown>(), status: Promise.withResolvers<unknown>() }
  responses["skills.local"] = first.local.promise
  responses["skills.status"] = first.status.promise
  responses["skills.updateConfigs"] = { success: true }
  store.getState().setSkills([local("a")])
  const fetched = store.getState().fetchSkills()
  await store.getState().disableSkill("a")
  responses["skills.local"] = { success: true, skills: [local("a", { enabled: false })] }
  responses["skills.status"] = { skills: [{ skillKey: "a", name: "Now", disabled: true }] }
  first.local.resolve({ success: true, skills: [local("a")] })
  first.status.resolve({ skills: [{ skillKey: "a", name: "Before" }] })
  await fetched
  expect(store.getState().skills[0]?.enabled).toBe(false)
  await expect.poll(() => store.getState().skills[0]).toMatchObject({ name: "Now", enabled: false })
  expect(sent("skills.status")).toHaveLength(2)
})

test("disabling a skill isn't undone by an earlier gateway status while the list still loads", async () => {
  const { responses, sent } = host
  const list = Promise.withResolvers<unknown>()
  responses["skills.local"] = list.promise
  responses["skills.status"] = { skills: [{ skillKey: "a" }] }
  responses["skills.updateConfigs"] = { success: true }
  store.getState().setSkills([local("a")])
  const fetched = store.getState().fetchSkills()
  await store.getState().disableSkill("a")
  responses["skills.local"] = { success: true, skills: [local("a", { enabled: false })] }
  responses["skills.status"] = { skills: [{ skillKey: "a", name: "Now", disabled: true }] }
  list.resolve({ success: true, skills: [local("a")] })
  await fetched
  await expect.poll(() => store.getState().skills[0]).toMatchObject({ name: "Now", enabled: false })
  expect(sent("skills.status")).toHaveLength(2)
})

test("without the local list the gateway's skills are shown, and without either an error", async () => {
  host.responses["skills.local"] = new Error("Request timed out")
  host.responses["skills.status"] = { skills: [{ skillKey: "p", source: "brantlix-plugin" }] }
  await expect(store.getState().fetchSkills()).resolves.toBe(true)
  expect(store.getState().skills.map(({ id }) => id)).toEqual(["p"])

  host.responses["skills.status"] = new Error("offline")
  await expect(store.getState().fetchSkills()).resolves.toBe(false)
  expect(store.getState()).toMatchObject({ error: "fetchTimeoutError", loading: false })
  expect(store.getState().skills).toHaveLength(1)
})

test("known errors are stored as translation keys, others with their own text", async () => {
  host.responses["skills.fennorySearch"] = new Error("Request timed out")
  await store.getState().searchSkills("x")
  expect(store.getState()).toMatchObject({ searchError: "searchTimeoutError", searching: false })
  host.responses["skills.fennorySearch"] = { success: false, error: "No results backend" }
  await store.getState().searchSkills("x")
  expect(store.getState().searchError).toBe("No results backend")

  host.responses["skills.fennoryInstall"] = { success: false, error: "Status 429" }
  await expect(store.getState().installSkill("x")).rejects.toThrow("installRateLimitError")
  expect(store.getState().installing).toEqual({})
})

test("the response to an earlier search doesn't replace that to the latest", async () => {
  const early = Promise.withResolvers<unknown>()
  host.responses["skills.fennorySearch"] = early.promise
  const searched = store.getState().searchSkills("a")
  host.responses["skills.fennorySearch"] = { success: true, results: [{ slug: "ab" }] }
  await store.getState().searchSkills("ab")
  early.resolve({ success: true, results: [{ slug: "a" }] })
  await searched
  expect(store.getState()).toMatchObject({ searchResults: [{ slug: "ab" }], searching: false })
})

test("a core skill can't be disabled", async () => {
  store.getState().setSkills([local("core", { isCore: true }), local("a")])
  await expect(store.getState().disableSkill("core")).rejects.toThrow("Cannot disable core skill")
  expect(host.sent("skills.updateConfigs")).toEqual([])
  host.responses["skills.updateConfigs"] = { success: true }
  await store.getState().disableSkill("a")
  expect(store.getState().skills[1]?.enabled).toBe(false)
})

test("concurrent updates of the preinstalled skills share one request", async () => {
  host.responses["skills.applyPreinstalledUpdatesFromGitHub"] = { updated: [] }
  const { applyPreinstalledUpdatesFromGitHub } = store.getState()
  const both = await Promise.all([applyPreinstalledUpdatesFromGitHub(), applyPreinstalledUpdatesFromGitHub()])
  expect(both[0]).toEqual({ updated: [], skipped: [], failed: [] })
  expect(both[1]).toBe(both[0])
  expect(host.sent("skills.applyPreinstalledUpdatesFromGitHub")).toHaveLength(1)
})

const call = { runId: "r", sessionKey: "s", toolCallId: "1", name: "skill_workshop" }
const apply: RuntimeEvent = { type: "tool.started", ...call, args: { action: "apply" } }
const done: RuntimeEvent = { type: "tool.completed", ...call, isError: false }

test.each<[string, RuntimeEvent[], number]>([
  ["a successful change", [apply, done, done], 1],
  ["a failed change", [apply, { ...done, isError: true }], 0],
  ["a request that only lists them", [{ ...apply, args: { action: "list" } }, done], 0],
  [
    "a change interrupted by the end of its run",
    [apply, { type: "run.ended", runId: "r", sessionKey: "s", status: "aborted" }, done],
    0,
  ],
])("a workshop call reloads the skills only if it has changed them: %s", async (_what, events, times) => {
  host.responses["skills.local"] = { success: true, skills: [] }
  for (const event of events) trackSkillWorkshopApply(event)
  expect(host.sent("skills.local")).toHaveLength(times)
})
