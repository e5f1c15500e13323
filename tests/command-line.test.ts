import { readdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { DesktopBridge } from "../common/bridge.ts"
import { callHost } from "./call-host.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

declare const desktopBridge: DesktopBridge

let application: RunningApplication
beforeAll(async () => {
  application = await startApplication()
})
afterAll(() => application?.quit())

const gatewayHome = () => join(application.home, ".brantlix")
const invokeLegacy = (channel: string, ...values: unknown[]) =>
  application.page.evaluate(([name, args]) => desktopBridge.ipc.invoke(name, ...args), [
    channel,
    values,
  ] as const)

test("the page gets at least the first 10 MiB of the doctor's output", async () => {
  await callHost(application.page, "brantlix", "getSkillsDir")
  // The doctor names the unknown key twice.
  const key = `private${"é".repeat(4 * 1024 * 1024)}`
  writeFileSync(join(gatewayHome(), "brantlix.json"), JSON.stringify({ meta: { [key]: 1 } }))
  const { stdout, ...result } = await callHost(application.page, "app", "brantlixDoctor", {
    mode: "diagnose",
  })
  expect(result).toMatchObject({ success: false, exitCode: 1, stderr: "" })
  expect(stdout.slice(0, 21)).toBe("error: meta.privateéé")
  expect(Buffer.byteLength(stdout)).toBeGreaterThan(10 * 1024 * 1024 - 2)
})

test("the doctor's repair keeps a copy of the corrupt configuration", async () => {
  const damaged = '{ "models": '
  writeFileSync(join(gatewayHome(), "brantlix.json"), damaged)
  const result = await callHost(application.page, "app", "brantlixDoctor", { mode: "fix" })
  expect(result).toMatchObject({ success: true, exitCode: 0 })
  const copies = readdirSync(gatewayHome()).filter(name => name.includes("tessro-corrupt"))
  expect(copies.map(name => readFileSync(join(gatewayHome(), name), "utf8"))).toContain(damaged)
})

test("the IPC channels of earlier versions still respond", async () => {
  expect(await invokeLegacy("app:name")).toBe("Tessro")
  expect(await invokeLegacy("settings:setMany", { theme: "dark" })).toEqual({ success: true })
  expect(await invokeLegacy("settings:get", "theme")).toBe("dark")
  expect(await invokeLegacy("gateway:status")).toMatchObject({ port: expect.any(Number) })
  expect(await invokeLegacy("brantlix:getCliCommand")).toMatchObject({ success: true })
  expect(await invokeLegacy("update:status")).toMatchObject({ status: expect.any(String) })
  expect(await invokeLegacy("app:request", { id: 1, module: "update", action: "version" })).toMatchObject({
    ok: true,
  })
})
