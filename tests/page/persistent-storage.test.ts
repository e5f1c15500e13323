import { expect, onTestFinished, test } from "vitest"
import { openPage } from "./open-page.ts"

/** Makes the first use of the browser's database fail, as on a full disk. */
const failOnce = `{
  const { open } = IDBFactory.prototype
  let hasFailed = false
  IDBFactory.prototype.open = function (...args) {
    if (hasFailed) return open.apply(this, args)
    hasFailed = true
    const request = open.call(this, "broken", 1)
    request.addEventListener("upgradeneeded", () => request.transaction.abort())
    return request
  }
}`

const storedDraft = `new Promise(resolve => {
  const request = indexedDB.open("tessro", 1)
  request.onsuccess = () => {
    const reading = request.result.transaction("values").objectStore("values").get("chat-draft")
    reading.onsuccess = () => resolve(reading.result?.text)
  }
})`

test("a draft is stored even if the database fails to open at first", async () => {
  const { page, close } = await openPage("composer.html")
  onTestFinished(close)
  await page.addInitScript(failOnce)
  await page.reload()
  await page.getByTestId("chat-composer-input").fill("half a thought")
  await expect.poll(() => page.evaluate(storedDraft)).toBe("half a thought")
})

/** Counts the transactions after which a power cut loses nothing that was written before. */
const countFlushes = `{
  const { transaction } = IDBDatabase.prototype
  globalThis.flushes = 0
  IDBDatabase.prototype.transaction = function (...args) {
    if (args[2]?.durability === "strict") flushes++
    return transaction.apply(this, args)
  }
}`

test("a draft is flushed to disk after a pause in typing, or every ten seconds without one", async () => {
  const { page, close } = await openPage("composer.html")
  onTestFinished(close)
  await page.addInitScript(countFlushes)
  await page.clock.install({ time: 0 })
  await page.reload()
  const input = page.getByTestId("chat-composer-input")
  await input.fill("one")
  await page.clock.pauseAt(3_600_000)
  await page.evaluate("flushes = 0")
  for (let half = 0; half < 21; half++) {
    await input.fill(`one ${half}`)
    await expect.poll(() => page.evaluate(storedDraft)).toBe(`one ${half}`)
    await page.clock.runFor(500)
  }
  expect(await page.evaluate("flushes")).toBe(1)
  await page.clock.runFor(60_000)
  expect(await page.evaluate("flushes")).toBe(2)
})
