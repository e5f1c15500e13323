/** The user's credit at the platform runs out, and they buy more. */

import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { completion } from "../gateway/testing/provider.ts"
import { startPlatform } from "../gateway/testing/services/platform.ts"
import { ask, lastReply, sendMessage } from "./ask.ts"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

let application: RunningApplication
let page: Page
const platform = await startPlatform()
const { orders, shop, pay, provider } = platform

beforeAll(async () => {
  application = await startApplication(undefined, platform.env)
  page = application.page
  await callHost(page, "apiKey", "acceptLogin", { apiKey: platform.person.apiKey })
  await page.reload()
})
afterAll(async () => {
  await application?.quit()
  platform.close()
})

const find = (id: string) => page.getByTestId(id)
const recharge = () => page.getByRole("button", { name: "Recharge" })

test("a recharge after a balance error counts, even if the dialog is closed right after paying", async () => {
  await find("sidebar-recharge-card").getByText("1,234.5").waitFor()
  provider.play({ status: 402, message: "insufficient_balance" })
  await sendMessage(page, "Are you there?")
  await recharge().click()
  await find("recharge-amount-input").fill("100")
  await find("recharge-confirm").dblclick()
  await find("recharge-dialog").getByRole("img").waitFor()
  expect(orders).toMatchObject([{ coins: 1000, content: { moneyList: ["100.00"] } }])

  provider.play({ events: [...completion.text("At work again."), completion.end()] })
  pay()
  await page.keyboard.press("Escape")
  await find("sidebar-recharge-card").getByText("2,234.5").waitFor()
  await expect.poll(() => recharge().count()).toBe(0)
  shop.balance -= 4.5
  await ask(page, "And now?")
  await expect.poll(() => lastReply(page), { timeout: 60_000 }).toContain("At work again.")
  await find("sidebar-recharge-card").getByText("2,230").waitFor()
})

test("refreshing the chat also refreshes the credit", async () => {
  shop.balance = 77
  const creditAfterRefresh = async () => {
    await page.getByRole("button", { name: "Refresh chat" }).click()
    return find("sidebar-recharge-card").innerText()
  }
  await expect.poll(creditAfterRefresh).toContain("77")
})
