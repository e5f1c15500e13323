import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import type { Page } from "playwright-core"
import { afterAll, afterEach, beforeAll, expect, test } from "vitest"
import { completion, startProvider } from "../gateway/testing/provider.ts"
import { ask, useModelAt } from "./model-accounts.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

let application: RunningApplication
let page: Page
const model = await startProvider({ events: [...completion.text("Written."), completion.end()] })

beforeAll(async () => {
  application = await startApplication(undefined, {})
  page = application.page
})
afterAll(async () => {
  await application?.quit()
  model.close()
})
afterEach(({ task }) => {
  if (task.result?.state === "fail") console.log(application.log())
})

const inHome = (name: string) => join(application.home, name)
const put = (name: string, text: string) => {
  mkdirSync(dirname(inHome(name)), { recursive: true })
  writeFileSync(inHome(name), text)
}

const rows = () => page.getByTestId("skill-row")
const names = () =>
  rows()
    .locator("button[aria-label]:not([role])")
    .evaluateAll(buttons => buttons.map(({ ariaLabel }) => ariaLabel))
const skillSwitch = (name: string) => page.getByRole("switch", { name, exact: true })
const visit = async () => {
  await page.getByTestId("sidebar-nav-settings").click()
  await page.getByTestId("sidebar-nav-skills").click()
}
const focused = () => page.evaluate(() => document.activeElement?.ariaLabel)

test("a fresh home has two skills, and the page says that there is no marketplace", async () => {
  await expect
    .poll(async () => {
      await visit()
      await rows().first().waitFor()
      return names()
    })
    .toEqual(["knowledge-base", "skill-creator"])
  await page.getByText("This version has no skill marketplace.").waitFor()
  expect(await page.getByRole("button", { name: "Install Skills" }).count()).toBe(0)
})

test("a folder with a skill is there at the next visit, and is switched off by keyboard", async () => {
  put(".brantlix/skills/weekly/SKILL.md", "---\ndescription: Use it when: a week ends\n---\n")
  await visit()
  await skillSwitch("weekly").focus()
  await page.keyboard.press("Space")
  await page.getByText("Skill disabled").waitFor()
  expect(await skillSwitch("weekly").isChecked()).toBe(false)
  expect(await focused()).toBe("weekly")
  const settings = JSON.parse(readFileSync(inHome(".brantlix/brantlix.json"), "utf8"))
  expect(settings.skills.entries.weekly.enabled).toBe(false)
})

test("with damaged settings a switch says why it can't be turned, and stays", async () => {
  const settings = inHome(".brantlix/brantlix.json")
  const text = readFileSync(settings, "utf8")
  writeFileSync(settings, text.slice(0, -2))
  await skillSwitch("weekly").click()
  await page.getByText("is damaged").waitFor()
  expect(await skillSwitch("weekly").isChecked()).toBe(false)
  writeFileSync(settings, text)
})

test("a skill of one's own goes only after a question, and the next row gets the focus", async () => {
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

test("a skill that an agent writes meanwhile joins the list", async () => {
  const input = { action: "apply", skill: "planning", content: "---\ndescription: Plans a day\n---\n" }
  const call = { id: "1", name: "skill_workshop", arguments: JSON.stringify(input) }
  model.play(
    { events: [completion.call(0, call), completion.end("tool_calls")], pauseMs: 500 },
    { events: [...completion.text("Written."), completion.end()] },
  )
  await useModelAt(page, "one", model.url, "sk-one-0123456789")
  await page.getByTestId("sidebar-new-chat").click()
  await ask(page, "Learn to plan a day")
  await page.getByTestId("sidebar-nav-skills").click()
  await rows().filter({ hasText: "Plans a day" }).waitFor()
})
