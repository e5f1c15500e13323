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
  const events: [step: string, payload: unknown][] = []
  const login = new WhatsAppLogin({
    notifyPage: (step, payload) => void events.push([step, payload]),
    findLibrary: () => library,
    second: 10,
  })
  const nextStep = (step: string) => expect.poll(() => events.map(([name]) => name)).toContain(step)
  return { login, events, nextStep }
}

const linked = () => readdirSync(home.path(".brantlix/credentials/whatsapp"), { recursive: true }).sort()

function expectOldLogin() {
  expect(linked()).toEqual(["default", "default/creds.json", "default/session-of-old.json"])
  expect(home.read(`${place}/creds.json`)).toBe("working")
  expect(readdirSync(home.path(".brantlix/credentials"))).toEqual(["whatsapp"])
}

test("a login shows a readable QR code, and changes nothing if it is cancelled", async () => {
  const { login, events, nextStep } = begin(["code", "keys"])
  login.start()
  await nextStep("qr")
  const [[, shown]] = events as [[string, { qr: string; raw: string }]]
  expect(shown.raw).toBe("code of connection 1")
  expect(readQr(shown.qr)).toBe(shown.raw)

  login.start("default")
  expect(events).toEqual([
    ["qr", shown],
    ["qr", shown],
  ])
  login.start("second")
  await expect.poll(() => events).toHaveLength(3)
  await login.stop()
  expectOldLogin()
  expect(events.map(([step]) => step)).toEqual(["qr", "qr", "qr"])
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
])("scanning the code replaces the account's stored login: %s", async (_, connections) => {
  const { login, events, nextStep } = begin(...connections)
  login.start()
  await nextStep("success")
  await login.stop()
  expect(events.at(-1)).toEqual(["success", { accountId: "default" }])
  expect(linked()).toEqual(["default", "default/creds.json", "default/session.json"])
  expect(home.readJson(`${place}/session.json`)).toEqual({ made: connections[1]?.length })
  expect(statSync(home.path(place, "creds.json")).mode & 0o77).toBe(0)
  expect(readdirSync(home.path(".brantlix/credentials"))).toEqual(["whatsapp"])
})

test.each<[string, Step, number]>([
  ["Logged out", 401, 3],
  ["Connection failed after multiple retries", 428, 6],
])("a failed login doesn't change the stored one: %s", async (message, status, attempts) => {
  const { login, events, nextStep } = begin(...Array.from({ length: 7 }, () => ["code" as const, status]))
  login.start()
  await nextStep("error")
  await login.stop()
  expect(events.filter(([step]) => step === "qr")).toHaveLength(attempts)
  expect(events.at(-1)).toEqual(["error", message])
  expectOldLogin()
})

test("an account's id can't be a path to other files", async () => {
  const { login, nextStep } = begin(["code"])
  login.start("../..")
  await nextStep("error")
  await login.stop()
  expectOldLogin()
})
