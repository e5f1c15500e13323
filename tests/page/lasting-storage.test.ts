import { expect, onTestFinished, test } from "vitest"
import { openPage } from "./open-page.ts"

/** The first use of the browser's database finds no room for it. */
const failOnce = `{
  const { open } = IDBFactory.prototype
  let hasFailed = false
  IDBFactory.prototype.open = function (...place) {
    if (hasFailed) return open.apply(this, place)
    hasFailed = true
    const request = open.call(this, "broken", 1)
    request.addEventListener("upgradeneeded", () => request.transaction.abort())
    return request
  }
}`

const keptDraft = `new Promise(resolve => {
  const request = indexedDB.open("tessro", 1)
  request.onsuccess = () => {
    const reading = request.result.transaction("values").objectStore("values").get("chat-draft")
    reading.onsuccess = () => resolve(reading.result?.text)
  }
})`

test("what is typed is kept, also when it could not be at first", async () => {
  const { page, close } = await openPage("composer.html")
  onTestFinished(close)
  await page.addInitScript(failOnce)
  await page.reload()
  await page.getByTestId("chat-composer-input").fill("half a thought")
  await expect.poll(() => page.evaluate(keptDraft)).toBe("half a thought")
})
