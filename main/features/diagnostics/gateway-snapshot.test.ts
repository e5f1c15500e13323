import { basename } from "node:path"
import { beforeEach, expect, it, vi } from "vitest"
import { app } from "../../../shell/fake-shell.ts"
import { logger } from "../../core/logger.ts"
import { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { takeGatewaySnapshot } from "./gateway-snapshot.ts"

const home = temporaryHome()

beforeEach(() => {
  app.setPath("userData", home.path("data"))
  logger.init()
})

const lines = (count: number, text = "line") =>
  Array.from({ length: count }, (_, index) => `${text} ${index}`)

it("a snapshot describes the gateway without sending it a request", async () => {
  const manager = new GatewayManager()
  const asked = vi.spyOn(manager, "rpc")
  home.write(".brantlix/logs/gateway.log", `${lines(10_000, "x".repeat(500)).join("\n")}\n`)
  const snapshot = await takeGatewaySnapshot(manager)
  expect(snapshot).toMatchObject({
    platform: process.platform,
    gateway: { state: "degraded", reasons: ["gateway_not_running"], port: 18789 },
    gatewayErrLogTail: "",
  })
  expect(snapshot.gatewayLogTail.split("\n")).toHaveLength(200)
  expect(asked).not.toHaveBeenCalled()
})

const config = {
  models: { providers: { x: { apiKey: 'marked-"key\\1' } } },
  channels: {
    telegram: { enabled: true, botToken: "marked-token", proxy: "http://anna:marked-pass%21@proxy:1" },
  },
}
const damaged: [string, (text: string) => string][] = [
  ["whole", text => text],
  ["truncated", text => text.slice(0, -3)],
  ["without a quote before a value", text => text.replace('"botToken":"', '"botToken":')],
  ["without a quote after a value", text => text.replace('marked-token"', "marked-token")],
]

it.each(damaged)("a snapshot contains no secret if the configuration is %s", async (_, damage) => {
  home.write(".brantlix/brantlix.json", damage(JSON.stringify(config)))
  const agent = ".brantlix/agents/main/agent/auth-profiles.json"
  home.write(agent, {
    profiles: { "x:default": { type: "oauth", access: "marked-access", refresh: "marked-refresh" } },
  })
  home.write(".brantlix/tessro-private-config.json", { search: { apiKey: "marked-private" } })
  vi.stubEnv("SOME_SERVICE_PASSWORD", "marked-variable")
  vi.stubEnv("LOGIN_PASSWORD", basename(home.path()))
  const log = [
    'key marked-"key\\1 and, quoted, "marked-\\"key\\\\1"',
    `in a body in an answer ${JSON.stringify(JSON.stringify({ key: 'marked-"key\\1' }))}`,
    "GET /?key=marked-%22key%5c1, also as marked-%2522key%255C1",
    "GET https://api.telegram.org/botmarked-token/getMe",
    "via http://anna:marked-pass%21@proxy:1, that is marked-pass!, and socks5://other:marked@proxy",
    "marked-access marked-refresh marked-private marked-variable",
    `This line is as it was: https://example.com/@anna ${home.path("a-file")}`,
  ]
  home.write(".brantlix/logs/gateway.log", log.join("\n"))
  home.write(".brantlix/logs/gateway.err.log", log.join("\n"))
  logger.warn(log.join(" "))
  const snapshot = await takeGatewaySnapshot(new GatewayManager())
  expect(JSON.stringify(snapshot)).not.toContain("marked")
  expect(snapshot.tessroLogTail).toContain("via http://[redacted]@proxy:1")
  expect(snapshot.gatewayLogTail).toContain(log.at(-1))
  expect(home.read(".brantlix/logs/gateway.log")).toBe(log.join("\n"))
})

it("a snapshot contains no phone numbers and no texts of messages", async () => {
  logger.warn("[session:rename] key=agent:main:whatsapp:default:direct:4917600000000")
  logger.error('prompt failed: Acme answered 400: [{"input":\n"What does Anna owe me?"}]')
  logger.info("The next line")
  home.write(".brantlix/logs/gateway.log", "2027-01-01T10:00:00.000Z error Acme answered 400: Anna owes")
  const { tessroLogTail, gatewayLogTail } = await takeGatewaySnapshot(new GatewayManager())
  expect(tessroLogTail + gatewayLogTail).not.toMatch(/49176|Anna/)
  expect(tessroLogTail).toMatch(
    /default:direct:\[redacted]\n.*Acme answered 400: \[redacted]\n.*The next line/,
  )
})
