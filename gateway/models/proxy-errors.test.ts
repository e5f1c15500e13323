import http from "node:http"
import { expect, onTestFinished, test } from "vitest"
import { startHttpProxy } from "../testing/services/proxies.ts"
import { hasFailedAtProxy, isLoginRefused } from "./proxy-errors.ts"

test.each([
  ["a model behind it", "https://model.example/v1", true],
  ["an unreachable model on this machine", "http://127.0.0.1:8/v1", false],
])("whether an unreachable proxy is blamed for %s: %s", async (_, url, expected) => {
  onTestFinished(http.setGlobalProxyFromEnv({ https_proxy: "http://127.0.0.1:9", no_proxy: "127.0.0.1" }))
  const error = await fetch(url).catch(error => error)
  expect(hasFailedAtProxy(error, url)).toBe(expected)
})

test.each(["http", "https"])("a login that the proxy refuses is recognised (%s)", async scheme => {
  const { address, close } = await startHttpProxy({ targetUrl: "http://127.0.0.1:9", login: "me:secret" })
  onTestFinished(close)
  const proxy = address.replace("secret", "wrong")
  onTestFinished(http.setGlobalProxyFromEnv({ http_proxy: proxy, https_proxy: proxy }))
  const error = await fetch(`${scheme}://model.example/v1`).catch(error => error)
  expect(isLoginRefused(error)).toBe(true)
})
