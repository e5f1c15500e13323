import { existsSync, mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { startImages } from "../gateway/testing/services/images.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

let application: RunningApplication
const images = await startImages()

beforeAll(async () => {
  const home = mkdtempSync(join(tmpdir(), "tessro-images-"))
  const folder = join(home, ".config/tessro")
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, "settings.json"), JSON.stringify({ devModeUnlocked: true }))
  application = await startApplication(home)
})
afterAll(async () => {
  await application?.quit()
  images.close()
})

test("an image service can be saved, tested and cleared", async () => {
  const { page } = application
  const field = (name: string) => page.getByTestId(`image-generation-${name}`)
  await page.getByTestId("sidebar-nav-image-generation").click()
  await field("relay-base-url").fill(images.url)
  await field("relay-api-key").fill("sk-wrong")
  expect(await field("test-button").isDisabled()).toBe(true)
  await page.keyboard.press("Enter")
  await page.getByText("Image generation settings saved").waitFor()
  expect(await field("relay-base-url").inputValue()).toBe(`${images.url}/v1`)

  images.respondWith({ status: 401, message: "This key was revoked" })
  await field("test-button").click()
  await page.getByText("This key was revoked").waitFor()
  expect(await field("relay-base-url").inputValue()).toBe(`${images.url}/v1`)

  images.respondWith("picture")
  await field("relay-api-key").fill("sk-good")
  await field("save").click()
  await expect.poll(() => field("test-button").isEnabled()).toBe(true)
  await field("test-button").click()
  const made = await page.getByText("Test image generated").innerText()
  expect(existsSync(/\): (.+)$/.exec(made)![1]!)).toBe(true)
  expect(images.ordered.at(-1)!.authorization).toBe("Bearer sk-good")

  await field("clear").click()
  await page.getByRole("button", { name: "Clear", exact: true }).click()
  await expect.poll(() => field("relay-base-url").inputValue()).toBe("")
  await expect.poll(() => field("clear").isDisabled()).toBe(true)
})
