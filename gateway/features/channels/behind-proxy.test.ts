import { mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { start } from "../../testing/chat.ts"
import { messengers } from "../../testing/services/messengers.ts"
import { installPlugin } from "../../testing/services/plugin.ts"
import { startHttpProxy, startSocksProxy } from "../../testing/services/proxies.ts"

const login = "me:very-secret"

/**
 * Connects a messenger whose host name only the proxy can resolve. With `isOwn`, the proxy is set for the account, not
 * in the environment.
 */
async function connectThrough(id: string, startProxy: typeof startHttpProxy, isOwn = false) {
  const messenger = await messengers[id]!.start()
  onTestFinished(messenger.close)
  const [[variable, url]] = Object.entries(messenger.env) as [[string, string]]
  const { protocol, pathname } = new URL(url)
  const proxy = await startProxy({ targetUrl: url.replace(/^ws/, "http"), login })
  onTestFinished(proxy.close)
  const { address } = proxy
  const home = mkdtempSync(join(tmpdir(), "behind-proxy-"))
  installPlugin(home, id)
  const gateway = await start({
    home,
    config: { channels: { [id]: { ...messenger.account, ...(isOwn && { proxy: address }) } } },
    env: {
      [variable]: `${protocol}//service.example${pathname.replace(/\/$/, "")}`,
      ...(!isOwn && { http_proxy: address, https_proxy: address, no_proxy: "<local>" }),
    },
  })
  const status = async () => (await gateway.call("channels.status")).channelAccounts[id][0]
  await expect.poll(status, { timeout: 20_000 }).toMatchObject({ connected: true })
  expect(proxy.asked.join()).toContain("service.example")
  expect(gateway.stderr()).toBe("")
}

test.each([
  ...Object.keys(messengers).map(id => [id, "a SOCKS proxy", startSocksProxy] as const),
  ["qqbot", "an HTTP proxy", startHttpProxy] as const,
])("%s connects through %s", (id, _, startProxy) => connectThrough(id, startProxy))

test.each([
  ["a SOCKS proxy", startSocksProxy],
  ["an HTTP proxy", startHttpProxy],
] as const)("a Telegram account can have %s of its own", (_, startProxy) =>
  connectThrough("telegram", startProxy, true),
)
