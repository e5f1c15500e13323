import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { completion, startProvider } from "../gateway/testing/provider.ts"
import { startApplication } from "./start-application.ts"
import { useModelAt } from "./use-model-at.ts"

const home = mkdtempSync(join(tmpdir(), "tessro-chosen-skill-"))
const folder = join(home, ".brantlix/skills/weekly-report")
mkdirSync(folder, { recursive: true })
writeFileSync(
  join(folder, "SKILL.md"),
  "---\nname: Weekly report\ndescription: The report of the week for the team.\n---\nBegin with the numbers.\n",
)

const provider = await startProvider({ events: [...completion.text("Here it is."), completion.end()] })
let application = await startApplication(home, {})

afterAll(async () => {
  await application.quit()
  provider.close()
})

const prompt = "Write the report for the team:\n    3 visits"
const token = "/weekly-report"

/** Expects the user's own text wherever it is shown, and the token alone where that was all. */
async function expectOriginalText(): Promise<void> {
  const { page } = application
  await expect.poll(() => page.getByTestId("acp-user-message").allInnerTexts()).toEqual([prompt, token])
  const title = prompt.replace(/\s+/g, " ")
  await expect.poll(() => page.getByTestId("session-history").innerText()).toContain(title)
  await page.getByRole("button", { name: "Question directory" }).click()
  const directory = page.getByTestId("chat-question-directory").getByRole("listitem")
  await expect.poll(() => directory.allInnerTexts()).toEqual([title, token])
  expect(await page.locator("body").innerText()).not.toContain("TESSRO_INTERNAL")
}

async function chooseSkill(): Promise<void> {
  const { page } = application
  await expect.poll(() => page.getByTitle("Choose skill").isEnabled()).toBe(true)
  await page.getByTitle("Choose skill").click()
  await page.getByRole("option", { name: token }).click()
}

test("the model gets the chosen skill's text, while the user sees only their own message", async () => {
  const { page } = application
  await useModelAt(page, "model", provider.url, "sk-0123456789")
  await chooseSkill()
  const [first, second] = prompt.split("\n")
  await page.keyboard.type(first!)
  await page.keyboard.press("Shift+Enter")
  await page.keyboard.type(second!)
  await page.keyboard.press("Enter")
  await page.getByText("Here it is.").waitFor()

  const request = JSON.stringify(provider.requests.at(-1)!.body)
  expect(request).toContain("Begin with the numbers.")
  expect(request).toContain(JSON.stringify(prompt).slice(1, -1))
  await chooseSkill()
  await page.keyboard.press("Enter")
  await expect.poll(() => page.getByText("Here it is.").count()).toBe(2)
  await expectOriginalText()

  await application.end()
  application = await startApplication(home, {})
  await application.page.getByTestId("session-history").getByText("Write the report").click()
  await expectOriginalText()
})
