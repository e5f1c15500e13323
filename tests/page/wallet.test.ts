import type { Page } from "playwright-core"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeAll(async () => {
  ;({ page, close } = await openPage("/#/settings"))
  await page.clock.install()
})
afterAll(() => close?.())
beforeEach(async () => {
  await page.reload()
  await card().getByText("1,234.5").waitFor()
})

const find = (id: string) => page.getByTestId(id)
const card = () => find("sidebar-recharge-card")
const amount = () => find("recharge-amount-input")
const confirm = () => find("recharge-confirm")

const openDialog = async () => {
  await find("sidebar-recharge-button").click()
  await confirm().waitFor()
}

test("the recharge amount can be typed, chosen and stepped, but not fall below the minimum", async () => {
  await openDialog()
  expect(await amount().inputValue()).toBe("1000")
  await amount().fill("")
  expect(await confirm().isDisabled()).toBe(true)
  await amount().pressSequentially("100.x5")
  expect(await amount().inputValue()).toBe("100.5")
  await page.getByText("1,005 算力").waitFor()
  await page.getByRole("button", { name: "增加" }).click()
  expect(await amount().inputValue()).toBe("101")
  await page.getByRole("button", { name: "减少" }).dblclick()
  expect(await amount().inputValue()).toBe("100")
  await amount().fill("99")
  expect(await confirm().isDisabled()).toBe(true)
  await find("recharge-quick-2").click()
  expect(await amount().inputValue()).toBe("500")
  await page.getByText("250 算力（折扣赠送）").waitFor()
})

test("a double click starts one payment, and the dialog closes once it is paid", async () => {
  await openDialog()
  await confirm().dblclick()
  await page.getByText("请使用微信扫一扫完成支付").waitFor()
  await page.clock.runFor(5000)
  await find("recharge-back").waitFor()
  await page.clock.runFor(5000)
  await find("recharge-dialog").waitFor({ state: "detached" })
  await card().getByText("12,234.5").waitFor()
})

test("a failed sign-out says why, and a successful one hides the credit but keeps the chats", async () => {
  await page.evaluate(`{
    const { hostInvoke } = tessro
    tessro.hostInvoke = async request => {
      if (request.action !== "clear") return hostInvoke(request)
      tessro.hostInvoke = hostInvoke
      return { id: request.id, ok: true, data: { success: false, error: "The disk is full" } }
    }
  }`)
  await find("sidebar-user-logout").click()
  await find("confirm-dialog-confirm-button").click()
  await page.getByText("The disk is full").waitFor()
  await find("confirm-dialog-confirm-button").click()
  await find("sidebar-sign-in").waitFor()
  expect(await card().count()).toBe(0)
  await page.locator("li[data-entry]").first().waitFor()
})
