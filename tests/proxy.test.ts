/** All hosts that Tessro uses here have names that only the proxy knows. */

import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { afterEach, beforeEach, expect, test } from "vitest"
import type { AppSettings } from "../common/app-settings.ts"
import { completion, startProvider } from "../gateway/testing/provider.ts"
import { startHttpProxy, startSocksProxy } from "../gateway/testing/services/proxies.ts"
import { ask, lastReply } from "./ask.ts"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"
import { useModelAt } from "./use-model-at.ts"

const reply = [...completion.text("Hello from afar"), completion.end()]
let server: Awaited<ReturnType<typeof startProvider>>
let application: RunningApplication

beforeEach(async () => {
  server = await startProvider({ events: reply })
  application = await startApplication(undefined, {})
  // Users change settings only once the page is there.
  await application.page.getByTestId("chat-composer-input").waitFor()
})
afterEach(async () => {
  await application?.quit()
  server.close()
})

const setProxy = (page: Page, patch: Partial<AppSettings>) => callHost(page, "settings", "setMany", { patch })

/** Requests an image. Whether it loads doesn't matter: the server has none. */
const showImage = (page: Page, address: string) =>
  page.evaluate(
    address =>
      new Promise(resolve => {
        const image = new Image()
        image.onload = image.onerror = resolve
        image.src = address
      }),
    address,
  )

const login = "COMPANY\\me:very-secret#a/s?s@1%b5"

test.each([
  ["an HTTP proxy that asks for a login", () => startHttpProxy({ targetUrl: server.url, login })],
  ["a SOCKS proxy", () => startSocksProxy({ targetUrl: server.url })],
])("the page, the application and the agents use %s", async (_, startProxy) => {
  const proxy = await startProxy()
  const containing = (host: string) => expect.arrayContaining([expect.stringContaining(host)])
  /** Retries, since the browser doesn't know the proxy's login in the first moment. */
  const expectImage = async (host: string) => {
    const show = () => showImage(application.page, `https://${host}/a.png`).then(() => proxy.asked)
    await expect.poll(show).toEqual(containing(host))
  }
  await setProxy(application.page, { proxyEnabled: true, proxyServer: proxy.address })
  await expectImage("picture.example")
  // The browser must not use "https:" instead, where many hosts offer nothing.
  await showImage(application.page, "http://plain.example/a.png")
  expect(proxy.asked.join()).toMatch(/plain\.example(?::80|\/)/)

  const options = { baseUrl: "http://key-check.example/v1" }
  await callHost(application.page, "providers", "validateKey", { vendorId: "custom", apiKey: "key", options })
  expect(proxy.asked).toEqual(containing("key-check.example"))

  await useModelAt(application.page, "relay", "http://model.example", "sk-relay")
  await ask(application.page, "Say hello")
  await expect.poll(() => lastReply(application.page)).toContain("Hello from afar")
  expect(proxy.asked).toEqual(containing("model.example"))

  await application.end()
  application = await startApplication(application.home, {})
  const { page, home } = application
  await expectImage("first.example")

  await setProxy(page, { proxyEnabled: false })
  await showImage(page, "https://later.example/a.png")
  expect(proxy.asked).not.toEqual(containing("later.example"))

  const logs = join(home, ".config/tessro/logs")
  const logged = readdirSync(logs).map(name => readFileSync(join(logs, name), "utf8"))
  expect(`${logged}${application.log()}`).toContain("Applied proxy (mode=fixed_servers")
  expect(`${logged}${application.log()}`).not.toContain("very-secret")
  proxy.close()
})
