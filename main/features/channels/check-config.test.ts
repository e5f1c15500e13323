import { expect, test, vi } from "vitest"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { validateChannelConfig } from "./check-config.ts"
import { runDoctor } from "./checks/run-doctor.ts"

vi.mock("./checks/run-doctor.ts", () => ({ runDoctor: vi.fn() }))
const home = temporaryHome()

const unclear =
  "Doctor output could not be confidently interpreted; falling back to local channel config checks."
const bot = { botToken: "1", allowFrom: ["42"] }
const refusal = 'error: channels.line: Unrecognized key "channels.line.x"'

test.for([
  ["fine", bot, "warning: telegram is slow", [], ["warning: telegram is slow"]],
  [
    "a fault that the doctor finds",
    bot,
    "error: channels.telegram: no",
    ["error: channels.telegram: no"],
    [],
  ],
  ["nothing about the channel", bot, "No problems found", [], [unclear]],
  ["switched off", { ...bot, enabled: false }, "", [], [unclear, "Channel telegram is disabled"]],
  [
    "no list of users",
    { accounts: { a: { botToken: "1" } } },
    "",
    [expect.stringContaining("User IDs")],
    [unclear],
  ],
  ["no channel", undefined, "", ["Channel telegram is not configured"], [unclear]],
  ["a refused configuration", bot, new Error(refusal), [refusal], []],
  ["a doctor that can't work", bot, new Error("out of memory"), [], []],
  ["neither doctor nor channel", undefined, new Error("no"), ["Channel telegram is not configured"], []],
] as const)("%s", async ([_, telegram, doctor, errors, warnings]) => {
  home.write(".brantlix/brantlix.json", { channels: { telegram } })
  vi.mocked(runDoctor).mockImplementation(async () => {
    if (doctor instanceof Error) throw doctor
    return doctor
  })
  expect(await validateChannelConfig("telegram")).toEqual({ valid: !errors.length, errors, warnings })
})
