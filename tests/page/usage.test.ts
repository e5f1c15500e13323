import type { Page } from "playwright-core"
import { afterEach, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined
afterEach(() => close?.())

async function open(query = "") {
  ;({ page, close } = await openPage(`/?${query}#/models`))
  return page.getByTestId("models-page")
}

const numbers = (table: string) =>
  page.getByRole("table", { name: table }).locator("tbody td:first-child").allTextContents()

test("the period and the page of one list don't change the others", async () => {
  const usage = await open()
  await page
    .getByRole("radiogroup", { name: /monitor token usage/ })
    .getByText("All")
    .click()
  await usage.getByText("26 records").waitFor()
  for (const next of [11, 21]) {
    await usage.getByRole("button", { name: "Next" }).first().click()
    await expect.poll(async () => (await numbers("Models"))[0]).toBe(String(next))
  }
  await page
    .getByRole("radiogroup", { name: /^Staff signing/ })
    .getByText("Last month")
    .click()
  await expect.poll(() => numbers("Signing records")).toEqual(["1", "2"])
  expect(await numbers("Models")).toHaveLength(6)

  await usage.getByText("50/page").click()
  await usage.getByText("Page 1 of 1").first().waitFor()
  await expect.poll(() => numbers("Models")).toHaveLength(26)
  expect(await numbers("Signing records")).toHaveLength(2)
})

test("without a network the rows stay, and an error is shown", async () => {
  const usage = await open("usage=staff")
  await usage.getByText("All", { exact: true }).click()
  await usage.getByText("26 records").waitFor()
  expect(await usage.getByTestId("billing-master-section").count()).toBe(0)
  // Offline, this list would fail with the same message.
  await usage.getByTestId("billing-allocation-section").getByRole("table", { name: /./ }).waitFor()

  await page.context().setOffline(true)
  await usage.getByRole("button", { name: "Next" }).click()
  await usage.getByText("LumarixAI can't be reached").waitFor()
  expect((await numbers("Models"))[0]).toBe("1")

  await page.context().setOffline(false)
  await usage.getByRole("button", { name: "Refresh" }).click()
  await expect.poll(async () => (await numbers("Models"))[0]).toBe("11")
  expect(await usage.getByText("LumarixAI can't be reached").count()).toBe(0)
})

test("a signed-out user is led to the login, unless no platform URL is set", async () => {
  await (await open("account=out")).getByRole("button", { name: "Login" }).click()
  await expect.poll(() => new URL(page.url()).hash).toBe("#/api-key")
  await close!()
  const usage = await open("account=none")
  await usage.getByText("Set TESSRO_LUMARIX_BASE_URL and start it again.").waitFor()
  expect(await usage.getByRole("button").count()).toBe(0)
})
