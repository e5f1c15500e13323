import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { expect, onTestFinished, test, vi } from "vitest"
import { logger } from "../core/logger.ts"
import { defaultSettings } from "../core/settings/default-settings.ts"
import { temporaryHome } from "../testing/temporary-home.ts"
import { buildProxyEnv } from "./proxy-env.ts"
import { summarizeProxy } from "./proxy-settings.ts"
import { shouldUseRegionMirrors } from "./region-mirrors.ts"
import { buildSessionProxyConfig } from "./session-proxy.ts"
import { syncTelegramProxy } from "./telegram-proxy.ts"

const home = temporaryHome()
const settings = { ...defaultSettings(), proxyEnabled: true }
const [one, two] = ["http://one:1", "socks5://two:2"]

test.each([
  ["one proxy for everything", { proxyServer: "one:1" }, [one, one, one]],
  ["a proxy for other protocols alone", { proxyAllServer: two }, [two, two, two]],
  ["a general proxy and one for other protocols", { proxyServer: one, proxyAllServer: two }, [one, one, two]],
  ["an HTTPS proxy alone", { proxyHttpsServer: one }, ["", one, ""]],
  // Without a port, curl and git would use 1080.
  [
    "proxies on their default ports",
    {
      proxyHttpServer: "http://me:p%40ss@one",
      proxyHttpsServer: "https://one",
      proxyAllServer: "socks5://two",
    },
    ["http://me:p%40ss@one:80", "https://one:443", "socks5://two"],
  ],
  ["no proxy", {}, ["", "", ""]],
  ["a disabled proxy", { proxyServer: one, proxyEnabled: false }, ["", "", ""]],
])("child processes get the variables for %s", (_, fields, [http, https, all]) => {
  const env = buildProxyEnv({ ...settings, ...fields })
  expect(env).toMatchObject({ HTTP_PROXY: http, https_proxy: https, all_proxy: all })
  expect(Object.keys(env)).toHaveLength(8)
})

test("the browser gets its proxies, and bypass rules that were written on separate lines", () => {
  const proxyBypassRules = " a.example\nb.example; <local>,"
  expect(buildSessionProxyConfig({ ...settings, proxyHttpsServer: one, proxyBypassRules })).toEqual({
    mode: "fixed_servers",
    proxyRules: `https=${one};${one}`,
    proxyBypassRules: "a.example;b.example;<local>",
  })
  expect(buildSessionProxyConfig(settings)).toEqual({ mode: "direct" })
})

test.each<[string, { proxyEnabled?: false; isChange?: true }, string | undefined]>([
  ["an enabled proxy replaces it", {}, "http://me:secret@one:1"],
  ["a start without a proxy keeps it", { proxyEnabled: false }, "http://own"],
  ["switching the proxy off removes it", { proxyEnabled: false, isChange: true }, undefined],
])("Telegram's own proxy: %s", async (_, { isChange, ...fields }, proxy) => {
  const log = vi.spyOn(logger, "info")
  const file = ".brantlix/brantlix.json"
  home.write(file, { channels: { telegram: { botToken: "t", proxy: "http://own" } } })
  const wanted = { ...settings, proxyServer: "http://me:secret@one:1", ...fields }
  await syncTelegramProxy(wanted, { preserveExistingWhenDisabled: !isChange })
  expect(home.readJson(file).channels.telegram).toEqual({ botToken: "t", ...(proxy && { proxy }) })
  expect(`${log.mock.calls} ${summarizeProxy(wanted)}`).not.toContain("secret")
})

test("a configuration without Telegram isn't changed", async () => {
  home.write(".brantlix/brantlix.json", "{ }")
  await syncTelegramProxy({ ...settings, proxyServer: one })
  expect(home.read(".brantlix/brantlix.json")).toBe("{ }")
})

const unreachable = "http://127.0.0.1:9"

test.each([
  ["in a Chinese time zone", { timeZone: "Asia/Shanghai", locale: "en" }, 204, true],
  ["with Chinese as the language and an unknown time zone", { timeZone: "", locale: "zh-CN" }, 204, true],
  ["with reachable servers", { timeZone: "Europe/Berlin", locale: "zh-CN" }, 204, false],
  ["behind a captive portal", { timeZone: "Europe/Berlin", locale: "en" }, 302, true],
  ["with unreachable servers", { timeZone: "Europe/Berlin", locale: "en" }, "none", true],
  ["without a URL for the check", { timeZone: "Europe/Berlin", locale: "en" }, "no address", false],
] as const)("whether mirrors are used %s", async (_, place, outcome, expected) => {
  const server = createServer((_, response) => response.writeHead(Number(outcome), { location: "/" }).end())
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  onTestFinished(() => void server.close())
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const addresses = { none: unreachable, "no address": "" }
  vi.stubEnv("TESSRO_CONNECTIVITY_CHECK_URL", typeof outcome === "number" ? address : addresses[outcome])
  expect(await shouldUseRegionMirrors(place)).toBe(expected)
})

test("without the mirrors' URLs nothing is requested; with them, uv's own file contains them, too", async () => {
  const requested = vi.spyOn(globalThis, "fetch").mockRejectedValue(new Error("offline"))
  vi.stubEnv("TESSRO_CONNECTIVITY_CHECK_URL", unreachable)
  const { getUvMirrorEnv } = await import("./uv-mirrors.ts")
  expect(await getUvMirrorEnv()).toEqual({})
  expect(requested).not.toHaveBeenCalled()

  vi.stubEnv("TESSRO_PYTHON_MIRROR_URL", "http://python/")
  vi.stubEnv("TESSRO_PACKAGE_INDEX_MIRROR_URL", "http://index/simple/")
  const file = home.path(".brantlix/tessro/uv.toml")
  expect(await getUvMirrorEnv()).toEqual({
    UV_PYTHON_INSTALL_MIRROR: "http://python/",
    UV_INDEX_URL: "http://index/simple/",
    UV_CONFIG_FILE: file,
  })
  expect(home.read(".brantlix/tessro/uv.toml")).toMatch(
    /\nindex-url = "http:\/\/index\/simple\/"\npython-install-mirror = "http:\/\/python\/"\n$/,
  )
  requested.mockRestore()
})
