import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { afterEach, beforeEach, expect, it, vi } from "vitest"
import { app } from "../../../shell/fake-shell.ts"
import { getSetting } from "../../core/settings/settings-store.ts"
import { approvePairingRequest } from "./approve-pairing.ts"
import { autoApproveLocalDevices } from "./auto-approve.ts"
import { listDevicePairings } from "./pairing-requests.ts"

let home: string
beforeEach(() => {
  home = mkdtempSync(`${tmpdir()}/tessro-pairing-`)
  vi.stubEnv("HOME", home)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true })
})

it("pending requests are read from the file only while the gateway isn't connected", async () => {
  mkdirSync(`${home}/.brantlix/devices`, { recursive: true })
  const lapsed = { requestId: "lapsed", clientId: "cli" }
  writeFileSync(`${home}/.brantlix/devices/pending.json`, JSON.stringify({ lapsed }))
  const rpc = vi.fn(async () => ({ pending: [] }))
  expect(await listDevicePairings({ isConnected: () => true, rpc })).toEqual([])
  expect(await listDevicePairings({ isConnected: () => false, rpc })).toEqual([lapsed])
})

it("the application's own clients on this machine are approved, each once", async () => {
  const pending = [
    { requestId: "page", clientId: "brantlix-control-ui", remoteAddress: "127.0.0.1" },
    { requestId: "far", clientId: "cli", remoteAddress: "192.168.1.7" },
    { requestId: "other", clientId: "phone" },
    { requestId: " acp ", clientId: " cli " },
    { clientId: "cli" },
  ]
  const admitted: unknown[] = []
  const gateway = {
    isConnected: () => true,
    async rpc(method: string, params?: unknown) {
      if (method === "device.pair.approve") admitted.push(params)
      return { pending }
    },
  }
  const approvedRequestIds = new Set<string>()
  expect(await autoApproveLocalDevices(gateway, { approvedRequestIds })).toEqual(["page", "acp"])
  expect(await autoApproveLocalDevices(gateway, { approvedRequestIds })).toEqual([])
  expect(admitted).toEqual([{ requestId: "page" }, { requestId: "acp" }])
})

it("without the gateway, the command line approves a request, with the token in its environment", async () => {
  app.isPackaged = true
  app.getResourcesPath = () => home
  mkdirSync(`${home}/brantlix`)
  writeFileSync(`${home}/brantlix/package.json`, "{}")
  writeFileSync(
    `${home}/brantlix/brantlix.mjs`,
    `import { writeFileSync } from "node:fs"
     const told = { args: process.argv.slice(2), token: process.env.BRANTLIX_GATEWAY_TOKEN }
     writeFileSync("../told.json", JSON.stringify(told))`,
  )
  expect(await approvePairingRequest({ isConnected: () => false, rpc: vi.fn() }, "a")).toBe(true)
  expect(JSON.parse(readFileSync(`${home}/told.json`, "utf8"))).toEqual({
    args: ["devices", "approve", "a", "--timeout", "20000"],
    token: await getSetting("gatewayToken"),
  })
})
