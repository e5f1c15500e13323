import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { afterEach, beforeEach, expect, it, vi } from "vitest"
import { autoApproveLocalDevices } from "./auto-approve.ts"

let home: string
beforeEach(() => {
  home = mkdtempSync(`${tmpdir()}/tessro-pairing-`)
  vi.stubEnv("HOME", home)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true })
})

it("admits the application's own clients on this machine, each once", async () => {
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
