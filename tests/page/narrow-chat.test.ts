import { expect, onTestFinished, test } from "vitest"
import { openPage } from "./open-page.ts"

test("beside an open diff, a window of 900 pixels has room for the model's name and the new text", async () => {
  const { page, close } = await openPage("/chat-states.html?state=legacy-chat-finished")
  onTestFinished(close)
  await page.setViewportSize({ width: 900, height: 600 })
  const panel = page.getByTestId("artifact-panel-aside")
  await page.getByRole("button", { name: "pricing.css" }).click()

  const newText = panel.locator(".cm-mergeViewEditor").last()
  await newText.getByText("grid").waitFor()
  const overlap = async () => {
    const [frame, text] = [(await panel.boundingBox())!, (await newText.boundingBox())!]
    return (Math.min(text.x + text.width, frame.x + frame.width) - Math.max(text.x, frame.x)) / frame.width
  }
  await expect.poll(overlap).toBeGreaterThan(0.9)

  const model = page.getByTestId("chat-composer").getByText("qwen3-coder")
  expect(await model.evaluate(name => name.scrollWidth - name.clientWidth)).toBe(0)
})

test("in a narrow window, a file can be opened, and closing it leads back to the chat", async () => {
  const { page, close } = await openPage("/chat-states.html?state=legacy-chat-finished")
  onTestFinished(close)
  await page.setViewportSize({ width: 740, height: 460 })
  await page.getByRole("button", { name: "pricing.css" }).click()
  const panel = page.getByTestId("artifact-panel-aside")
  await panel.getByText("grid").last().waitFor()
  await panel.getByRole("button", { name: "Close" }).click()
  await page.getByRole("button", { name: "pricing.css" }).waitFor()
})
