import { readdirSync, statSync } from "node:fs"
import { expect, test, vi } from "vitest"
import { temporaryHome } from "../../../../testing/temporary-home.ts"
import { readQr } from "../testing/read-qr.ts"
import { type Step, stepsVariable } from "../testing/whatsapp-library.ts"
import { WhatsAppLogin } from "./whatsapp-login.ts"

const home = temporaryHome()
const place = ".brantlix/credentials/whatsapp/default"
const library = new URL("../testing/whatsapp-library.ts", import.meta.url).href

/** Starts a login for an account that is already linked. `connections` lists what happens on each connection. */
function begin(...connections: Step[][]) {
  home.write(`${place}/creds.json`, "working")
  home.write(`${place}/session-of-old.json`, "{}")
  vi.stubEnv(stepsVariable, JSON.stringify(connections))
  const told: [step: string, payload: unknown][] = []
  const login = new WhatsAppLogin({
    notifyPage: (step, payload) => void told.push([step, payload]),
    findLibrary: () => library,
    second: 10,
  })
  const nextStep = (step: string) => expect.poll(() => told.map(([name]) => name)).toContain(step)
  return { login, told, nextStep }
}

const linked = () => readdirSync(home.path(".brantlix/credentials/whatsapp"), { recursive: true }).sort()

function expectOldLogin() {
  expect(linked()).toEqual(["default", "default/creds.json", "default/session-of-old.json"])
  expect(home.read(`${place}/creds.json`)).toBe("working")
  expect(readdirSync(home.path(".brantlix/credentials"))).toEqual(["whatsapp"])
}

test("shows a code that a phone can read; a login that is cancelled changes nothing", async () => {
  const { login, told, nextStep } = begin(["code", "keys"])
  login.start()
  await nextStep("qr")
  const [[, shown]] = told as [[string, { qr: string; raw: string }]]
  expect(shown.raw).toBe("code of connection 1")
  expect(readQr(shown.qr)).toBe(shown.raw)

  login.start("default")
  expect(told).toEqual([
    ["qr", shown],
    ["qr", shown],
  ])
  login.start("second")
  await expect.poll(() => told).toHaveLength(3)
  await login.stop()
  expectOldLogin()
  expect(told.map(([step]) => step)).toEqual(["qr", "qr", "qr"])
})

test.each<[string, Step[][]]>([
  [
    "the service ends the first connection after the scan",
    [
      ["code", "keys", 515],
      ["open", "keys"],
    ],
  ],
  ["nothing is left to save at the end", [["code", "keys", 515], ["open"]]],
])("a scan replaces the account's login: %s", async (_, connections) => {
  const { login, told, nextStep } = begin(...connections)
  login.start()
  await nextStep("success")
  await login.stop()
  expect(told.at(-1)).toEqual(["success", { accountId: "default" }])
  expect(linked()).toEqual(["default", "default/creds.json", "default/session.json"])
  expect(home.readJson(`${place}/session.json`)).toEqual({ made: connections[1]?.length })
  expect(statSync(home.path(place, "creds.json")).mode & 0o77).toBe(0)
  expect(readdirSync(home.path(".brantlix/credentials"))).toEqual(["whatsapp"])
})

test.each<[string, Step, number]>([
  ["Logged out", 401, 3],
  ["Connection failed after multiple retries", 428, 6],
])("a login that fails changes nothing: %s", async (message, status, attempts) => {
  const { login, told, nextStep } = begin(...Array.from({ length: 7 }, () => ["code" as const, status]))
  login.start()
  await nextStep("error")
  await login.stop()
  expect(told.filter(([step]) => step === "qr")).toHaveLength(attempts)
  expect(told.at(-1)).toEqual(["error", message])
  expectOldLogin()
})

test("an account's name leads nowhere else", async () => {
  const { login, nextStep } = begin(["code"])
  login.start("../..")
  await nextStep("error")
  await login.stop()
  expectOldLogin()
})
