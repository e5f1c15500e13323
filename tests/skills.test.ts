/** Skills from the first start on: which there are, what the model gets of them, and their page. */

import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { completion, startProvider } from "../gateway/testing/provider.ts"
import { ask, lastReply } from "./ask.ts"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"
import { useModelAt } from "./use-model-at.ts"

let application: RunningApplication
let page: Page
const replyWith = (text: string) => ({ events: [...completion.text(text), completion.end()] })
const callTool = (name: string, input: object) => ({
  events: [
    completion.call(0, { id: name, name, arguments: JSON.stringify(input) }),
    completion.end("tool_calls"),
  ],
})
const model = await startProvider(replyWith("Hello."))

beforeAll(async () => {
  application = await startApplication(undefined, {})
  page = application.page
  await useModelAt(page, "one", model.url, "sk-one-0123456789")
})
afterAll(async () => {
  await application?.quit()
  model.close()
})

const inHome = (name: string) => join(application.home, name)
function write(name: string, text: string): void {
  mkdirSync(dirname(inHome(name)), { recursive: true })
  writeFileSync(inHome(name), text)
}

const rows = () => page.getByTestId("skill-row")
const names = () =>
  rows()
    .locator("button[aria-label]:not([role])")
    .evaluateAll(buttons => buttons.map(({ ariaLabel }) => ariaLabel))
const skillSwitch = (name: string) => page.getByRole("switch", { name, exact: true })
const focused = () => page.evaluate(() => document.activeElement?.ariaLabel)
const openSkills = async () => {
  await page.getByTestId("sidebar-nav-settings").click()
  await page.getByTestId("sidebar-nav-skills").click()
  await rows().first().waitFor()
}
const openChat = () => page.getByTestId("session-history").getByText("What do my notes").click()
const expectReply = (text: string) => expect.poll(() => lastReply(page)).toContain(text)

/** Sends a prompt, and returns the request with which it reached the model. */
async function nextRequest(prompt: string): Promise<string> {
  const before = model.requests.length
  model.play(replyWith(`Answer to "${prompt}"`))
  await ask(page, prompt)
  await expectReply(`Answer to "${prompt}"`)
  return JSON.stringify(model.requests[before]!.body)
}

test("a new home has two skills, and the page says that there is no marketplace", async () => {
  await expect
    .poll(async () => {
      await openSkills()
      return names()
    })
    .toEqual(["knowledge-base", "skill-creator"])
  await page.getByText("This version has no skill marketplace.").waitFor()
  expect(await page.getByRole("button", { name: "Install Skills" }).count()).toBe(0)
  const { failed } = await callHost(page, "skills", "applyPreinstalledUpdatesFromGitHub")
  expect(failed).toEqual([{ slug: "lumarix-skill", reason: "No skill bundle is set up" }])
})

test("the agent answers from the user's notes without asking for permission", async () => {
  const skill = inHome(".brantlix/skills/knowledge-base/SKILL.md")
  write(".brantlix/knowledge/travel/lisbon.md", "# Lisbon\n\nThe hotel is called Miradouro.\n")
  model.play(
    callTool("read", { path: skill }),
    callTool("search", { pattern: "hotel", path: "~/.brantlix/knowledge" }),
    callTool("read", { path: "~/.brantlix/knowledge/travel/lisbon.md" }),
    replyWith("Miradouro, says travel/lisbon.md."),
  )
  await page.getByTestId("sidebar-new-chat").click()
  await ask(page, "What do my notes say about the hotel?")
  await expectReply("Miradouro, says")

  const [asked, ...later] = model.requests.slice(-4).map(({ body }) => JSON.stringify(body))
  expect(asked).toContain(`Finds answers in the user's own notes`)
  expect(asked).toContain(skill)
  expect(later[0]).toContain("Never write over an old note")
  expect(later[1]).toContain("lisbon.md")
  expect(later[2]).toContain("The hotel is called Miradouro.")
})

test("requests to the model list a new skill from the next message on, until it is disabled", async () => {
  // The page stays open while the user is in the file manager.
  await openSkills()
  write(".brantlix/skills/weekly/SKILL.md", "---\ndescription: Use it when: a week ends\n---\n")
  await page.evaluate(() => dispatchEvent(new Event("focus")))
  await skillSwitch("weekly").waitFor()
  await openChat()
  expect(await nextRequest("First")).toContain("weekly: Use it when: a week ends")

  await openSkills()
  await skillSwitch("weekly").focus()
  await page.keyboard.press("Space")
  await page.getByText("Skill disabled").waitFor()
  expect(await skillSwitch("weekly").isChecked()).toBe(false)
  expect(await focused()).toBe("weekly")
  expect(await callHost(page, "skills", "status")).toMatchObject({
    skills: expect.arrayContaining([expect.objectContaining({ skillKey: "weekly", disabled: true })]),
  })
  await openChat()
  expect(await nextRequest("Second")).not.toContain("a week ends")
})

test("with a corrupt configuration, a skill's switch doesn't change and says why", async () => {
  const settings = inHome(".brantlix/brantlix.json")
  const text = readFileSync(settings, "utf8")
  const damaged = text.slice(0, -2)
  await openSkills()
  writeFileSync(settings, damaged)
  await skillSwitch("weekly").click()
  await page.getByText("is damaged").waitFor()
  expect(await skillSwitch("weekly").isChecked()).toBe(false)
  expect(readFileSync(settings, "utf8")).toBe(damaged)
  writeFileSync(settings, text)
})

test("uninstalling a skill asks first, and then focuses a neighbouring row", async () => {
  const folder = inHome(".brantlix/skills/weekly")
  const uninstall = page.getByRole("button", { name: "Uninstall", exact: true })
  const sheet = page.getByTestId("skill-detail-sheet")
  await page.getByRole("button", { name: "weekly", exact: true }).press("Enter")
  await sheet.getByText("SKILL.md", { exact: true }).waitFor()
  await uninstall.press("Enter")
  await page.getByText("Uninstall weekly?").waitFor()
  await page.keyboard.press("Escape")
  await page.getByText("Uninstall weekly?").waitFor({ state: "detached" })
  expect(await sheet.isVisible()).toBe(true)
  expect(existsSync(folder)).toBe(true)

  await uninstall.press("Enter")
  await page.getByTestId("confirm-dialog-confirm-button").press("Enter")
  await page.getByText("Skill uninstalled successfully").waitFor()
  expect(existsSync(folder)).toBe(false)
  await expect.poll(names).toEqual(["knowledge-base", "skill-creator"])
  await expect.poll(focused).toBe("skill-creator")
})

test("uninstalling a skill focuses a neighbouring row on a busy page, too", async () => {
  write(".brantlix/skills/monthly/SKILL.md", "---\ndescription: Ends a month\n---\n")
  await page.reload()
  await page.getByRole("button", { name: "monthly", exact: true }).press("Enter")
  await page.getByRole("button", { name: "Uninstall", exact: true }).press("Enter")
  // Closed dialogs return the focus in a timer, which can fire after the row has disappeared.
  await page.evaluate(() => {
    const timer = setTimeout
    Object.assign(window, { setTimeout: (run: () => void, ms = 0) => timer(run, ms + 300) })
  })
  await page.getByTestId("confirm-dialog-confirm-button").press("Enter")
  await expect.poll(names).toEqual(["knowledge-base", "skill-creator"])
  await expect.poll(focused).toBe("skill-creator")
  await page.reload()
})

test("the agent needs no permission to write a skill, but asks before it quarantines one", async () => {
  const workshop = (input: object) => callTool("skill_workshop", { skill: "planning", ...input })
  const planning = inHome(".brantlix/skills/planning/SKILL.md")
  const card = page.getByTestId("acp-permission-card")
  const content = "---\ndescription: Plans a day\n---\n"
  model.play({ ...workshop({ action: "apply", content }), pauseMs: 500 }, replyWith("Written."))
  await openChat()
  await ask(page, "Learn to plan a day")
  // The page is open before the skill exists.
  await page.getByTestId("sidebar-nav-skills").click()
  await rows().filter({ hasText: "Plans a day" }).waitFor()
  await openChat()
  await expectReply("Written.")
  expect(await card.count()).toBe(0)

  model.play(workshop({ action: "quarantine" }), replyWith("It stays."))
  await ask(page, "Forget how to plan a day")
  await card.waitFor()
  await page.reload()
  await openChat()
  await card.getByRole("button", { name: "Deny" }).click()
  await expectReply("It stays.")
  expect(existsSync(planning)).toBe(true)
})
