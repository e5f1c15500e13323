import { expect, onTestFinished, test } from "vitest"
import { openPage } from "./open-page.ts"

test("clicking a changed file scrolls to its diff, and not every diff gets an editor", async () => {
  const { page, close } = await openPage("?items=210")
  onTestFinished(close)
  const row = page.getByTestId("acp-file-summary-row").last()
  const path = (await row.getByTitle("src/").getAttribute("title"))!
  const file = page.locator(`[id="acp-change-file-${encodeURIComponent(path)}"]`)
  const diff = file.locator(".cm-changedLine").first()
  const askFor = () => row.getByText("+3").click()
  await askFor()
  await diff.waitFor()
  const changes = page.locator("[id^=acp-change-activity-]")
  expect(await page.locator(".cm-mergeView").count()).toBeLessThan(await changes.count())

  await file.getByRole("button").click()
  await diff.waitFor({ state: "detached" })
  await askFor()
  await diff.waitFor()
})
