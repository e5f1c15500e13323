import { existsSync, globSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, vi } from "vitest"
import { app } from "#shell"
import type { TestControl } from "../../../../gateway/testing/control/test-control.ts"
import { GatewayManager, type GatewayManagerOptions } from "../../../gateway/manager/gateway-manager.ts"
import { untilPortIsFree } from "../../../gateway/manager/testing/faults-application.ts"
import { createChatParts } from "../../chat-parts.ts"
import { createChatHostService } from "../../chat-service.ts"
import { Page } from "./faults-page.ts"

/**
 * Starts a chat with a real gateway and a real agent process, in a temporary home folder. The model's replies are
 * scripted: see `TestControl`. The tests named `faults` kill and delay these processes.
 */
export async function startChat(timings: GatewayManagerOptions["timings"] = {}) {
  await untilPortIsFree()
  const home = mkdtempSync(join(tmpdir(), "tessro-acp-faults-"))
  const folder = join(home, "work")
  const controlFile = join(home, "control.json")
  /** Tells the gateway and the agent what to do: see `TestControl`. */
  const writeControl = (value: TestControl) => writeFileSync(controlFile, JSON.stringify(value))
  vi.stubEnv("HOME", home)
  vi.stubEnv("BRANTLIX_TEST_CONTROL", controlFile)
  app.setPath("userData", join(home, "data"))
  for (const level of ["debug", "info", "warn", "error"] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  mkdirSync(folder)
  writeControl({})

  /** Waits until the gateway or the agent has reached the `hold` of this name. */
  const untilHeld = (name: string) =>
    expect.poll(() => existsSync(`${controlFile}.${name}`), { interval: 5 }).toBe(true)

  const page = new Page(folder)
  const gateway = new GatewayManager({ timings })
  const chat = createChatParts(gateway, page.receive)
  page.chat = createChatHostService({ gatewayManager: gateway, chat })
  await gateway.start()
  return {
    home,
    folder,
    controlFile,
    writeControl,
    untilHeld,
    /** Waits like `untilHeld`, and lets the process continue. */
    async letGo(name: string) {
      await untilHeld(name)
      rmSync(`${controlFile}.${name}`)
    },
    /** Releases all holds: one that a failed test has left would block the next tests. */
    letAllGo() {
      for (const file of globSync(`${controlFile}.*`)) rmSync(file)
    },
    page,
    gateway,
    chat,
    async end() {
      await chat.runtime.close()
      await gateway.stop()
      rmSync(home, { recursive: true, force: true })
    },
  }
}
