import { expect, test, vi } from "vitest"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { validateChannelConfig } from "./check-config.ts"
import { diagnoseConfig } from "./checks/diagnose-config.ts"

vi.mock("./checks/diagnose-config.ts", () => ({ diagnoseConfig: vi.fn() }))
const home = temporaryHome()

const unclear =
  "Doctor output could not be confidently interpreted; falling back to local channel config checks."
const bot = { botToken: "1", allowFrom: ["42"] }
const refusal = 'error: channels.line: Unrecognized key "channels.line.x"'

test.for([
  ["a working channel", bot, "warning: telegram is slow", [], ["warning: telegram is slow"]],
  ["an error from the doctor", bot, "error: channels.telegram: no", ["error: channels.telegram: no"], []],
  ["a doctor that doesn't mention the channel", bot, "No problems found", [], [unclear]],
  ["a disabled channel", { ...bot, enabled: false }, "", [], [unclear, "Channel telegram is disabled"]],
  [
    "a channel without allowed users",
    { accounts: { a: { botToken: "1" } } },
    "",
    [expect.stringContaining("User IDs")],
    [unclear],
  ],
  ["a missing channel", undefined, "", ["Channel telegram is not configured"], [unclear]],
  ["a rejected configuration", bot, new Error(refusal), [refusal], []],
  ["a doctor that fails", bot, new Error("out of memory"), [], []],
  [
    "a doctor that fails, and a missing channel",
    undefined,
    new Error("no"),
    ["Channel telegram is not configured"],
    [],
  ],
] as const)(
  "checking a channel returns the right errors and warnings: %s",
  async ([_, telegram, doctor, errors, warnings]) => {
    home.write(".brantlix/brantlix.json", { channels: { telegram } })
    vi.mocked(diagnoseConfig).mockImplementation(async () => {
      if (doctor instanceof Error) throw doctor
      return doctor
    })
    expect(await validateChannelConfig("telegram")).toEqual({ valid: !errors.length, errors, warnings })
  },
)
