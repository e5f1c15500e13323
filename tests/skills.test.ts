import { mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, afterEach, beforeAll, expect, test } from "vitest"
import type { HostBridge } from "../common/bridge.ts"
import type { HostActionName, HostPayload, HostResult } from "../common/host-api.ts"
import { completion, startProvider } from "../gateway/testing/provider.ts"
import { ask, lastReply, useModelAt } from "./model-accounts.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

/** Skills from the first start on: which there are, and what the model is told of them. */

declare const tessro: HostBridge

let application: RunningApplication
let page: Page
const says = (text: string) => ({ events: [...completion.text(text), completion.end()] })
const calls = (name: string, input: object) => ({
  events: [
    completion.call(0, { id: name, name, arguments: JSON.stringify(input) }),
    completion.end("tool_calls"),
  ],
})
const model = await startProvider(says("Hello."))

beforeAll(async () => {
  application = await startApplication(undefined, {})
  page = application.page
  await useModelAt(page, "one", model.url, "sk-one-0123456789")
})
afterAll(async () => {
  await application?.quit()
  model.close()
})
afterEach(({ task }) => {
  if (task.result?.state === "fail") console.log(application.log())
})

async function skills<A extends HostActionName<"skills">>(
  action: A,
  payload?: HostPayload<"skills", A>,
): Promise<HostResult<"skills", A>> {
  const answer = await page.evaluate(sent => tessro.hostInvoke(sent), {
    id: action,
    module: "skills",
    action,
    payload,
  })
  if (!answer.ok) throw new Error(answer.error.message)
  return answer.data as HostResult<"skills", A>
}

const idsOnDisk = async () => (await skills("local")).skills.map(({ id }) => id)
const inHome = (name: string) => join(application.home, name)

function write(name: string, text: string): void {
  mkdirSync(dirname(inHome(name)), { recursive: true })
  writeFileSync(inHome(name), text)
}

/** What the model is told in the next request that the user makes. */
async function nextRequest(question: string): Promise<string> {
  const before = model.requests.length
  model.play(says(`Answer to "${question}"`))
  await ask(page, question)
  await expect.poll(() => lastReply(page)).toContain(`Answer to "${question}"`)
  return JSON.stringify(model.requests[before]!.body)
}

test("the agent answers from the user's notes, without a question to the user", async () => {
  await expect.poll(idsOnDisk).toEqual(["knowledge-base", "skill-creator"])
  const skill = inHome(".brantlix/skills/knowledge-base/SKILL.md")
  write(".brantlix/knowledge/travel/lisbon.md", "# Lisbon\n\nThe hotel is called Miradouro.\n")
  model.play(
    calls("read", { path: skill }),
    calls("search", { pattern: "hotel", path: "~/.brantlix/knowledge" }),
    calls("read", { path: "~/.brantlix/knowledge/travel/lisbon.md" }),
    says("Miradouro, says travel/lisbon.md."),
  )
  await ask(page, "What do my notes say about the hotel?")
  await expect.poll(() => lastReply(page)).toContain("Miradouro, says")

  const [asked, ...later] = model.requests.slice(-4).map(({ body }) => JSON.stringify(body))
  expect(asked).toContain(`Finds answers in the user's own notes`)
  expect(asked).toContain(skill)
  expect(later[0]).toContain("Never write over an old note")
  expect(later[1]).toContain("lisbon.md")
  expect(later[2]).toContain("The hotel is called Miradouro.")
})

test("the model knows a new skill from the next message on, until it is switched off", async () => {
  write(".brantlix/skills/weekly/SKILL.md", "---\ndescription: Use it when: a week ends\n---\n")
  expect(await idsOnDisk()).toContain("weekly")
  expect(await nextRequest("First")).toContain("weekly: Use it when: a week ends")
  expect(await skills("updateConfigs", { updates: [{ skillKey: "weekly", enabled: false }] })).toEqual({
    success: true,
  })
  expect(await skills("status")).toMatchObject({
    skills: expect.arrayContaining([expect.objectContaining({ skillKey: "weekly", disabled: true })]),
  })
  expect(await nextRequest("Second")).not.toContain("a week ends")
})

test("an agent writes a skill without a question, but asks before it sets one aside", async () => {
  const workshop = (input: object) => calls("skill_workshop", { skill: "planning", ...input })
  const card = page.getByTestId("acp-permission-card")
  const isSaid = (text: string) => expect.poll(() => lastReply(page)).toContain(text)

  model.play(workshop({ action: "apply", content: "---\ndescription: Plans a day\n---\n" }), says("Written."))
  await ask(page, "Learn to plan a day")
  await isSaid("Written.")
  expect(await card.count()).toBe(0)
  expect(await idsOnDisk()).toContain("planning")

  model.play(workshop({ action: "quarantine" }), says("It stays."))
  await ask(page, "Forget how to plan a day")
  await card.waitFor()
  await page.reload()
  await page.getByTestId("session-history").getByText("What do my notes").click()
  await card.getByRole("button", { name: "Deny" }).click()
  await isSaid("It stays.")
  expect(await idsOnDisk()).toContain("planning")
})

test("without the platform there is neither marketplace nor bundle", async () => {
  expect(await skills("fennoryCapability")).toMatchObject({ capability: { reason: "marketplace-disabled" } })
  const { failed } = await skills("applyPreinstalledUpdatesFromGitHub")
  expect(failed).toEqual([{ slug: "lumarix-skill", reason: "No skill bundle is set up" }])
})

test("with damaged settings a switch says why it can't be turned", async () => {
  const settings = inHome(".brantlix/brantlix.json")
  const text = readFileSync(settings, "utf8")
  writeFileSync(settings, text.slice(0, -2))
  const answer = await skills("updateConfigs", { updates: [{ skillKey: "weekly", enabled: true }] })
  expect(answer).toMatchObject({ success: false, error: expect.stringContaining("is damaged") })
  expect(readFileSync(settings, "utf8")).toBe(text.slice(0, -2))
  writeFileSync(settings, text)
})
