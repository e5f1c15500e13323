import { join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { ask, lastReply } from "./ask.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

/** The environment of a new user, who speaks Russian and has a uv that works. */
const person = {
  TESSRO_E2E_SKIP_SETUP: "",
  LANGUAGE: "ru",
  LANG: "ru_RU.UTF-8",
  PATH: `${join(import.meta.dirname, "../main/features/python/testing")}:${process.env.PATH}`,
}

let application: RunningApplication | undefined
afterAll(() => application?.quit())

/** Whether the page has loaded the wizard's code, which it does on first use. */
const hasLoadedWizard = ({ page }: RunningApplication) =>
  page.evaluate(() =>
    performance.getEntriesByType("resource").some(({ name }) => name.includes("setup-wizard")),
  )

test("the wizard leads a new user to the first reply, and isn't shown at the next start", async () => {
  application = await startApplication(undefined, person)
  const { page } = application
  await page.getByRole("heading", { name: "Добро пожаловать в Tessro" }).waitFor()
  await page.getByTestId("setup-next-button").click()
  await page.getByTestId("setup-runtime-brantlix").getByText("Пакет Brantlix готов").waitFor()
  await expect.poll(() => page.getByTestId("setup-next-button").isEnabled(), { timeout: 60_000 }).toBe(true)
  await page.getByTestId("setup-next-button").click()
  await page.getByTestId("setup-complete-step").waitFor()
  await page.getByTestId("setup-next-button").click()
  await ask(page, "Hello")
  await expect.poll(() => lastReply(page), { timeout: 30_000 }).not.toBe("")
  expect(await hasLoadedWizard(application)).toBe(true)

  await application.end()
  application = await startApplication(application.home, person)
  await application.page.getByTestId("chat-page").waitFor()
  expect(await hasLoadedWizard(application)).toBe(false)
})
