import { mkdtempSync, readFileSync, realpathSync, rmSync, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { basename, dirname, join } from "node:path"
import { expect, test, vi } from "vitest"
import { isDriveResponsive } from "../../core/files/network-drives.ts"
import { pathToOpen } from "./path-to-open.ts"
import { createStagingActions } from "./stage-files.ts"
import { createStagedAttachments } from "./staged-attachments.ts"

vi.mock("../../core/files/network-drives.ts", { spy: true })

const home = realpathSync(mkdtempSync(join(tmpdir(), "open-")))
vi.stubEnv("HOME", home)
const letter = join(home, "letter.odt")

const newRun = () => createStagingActions(createStagedAttachments())

async function attach(path = letter) {
  if (path === letter) writeFileSync(letter, "Dear Ana")
  const [staged] = await newRun().stagePaths({ filePaths: [path] })
  return staged!.stagedPath
}

async function pasteAndAttachAgain() {
  const pasted = await newRun().stageBuffer({ base64: "aaaa", fileName: "a.png" })
  return attach(pasted.stagedPath)
}
const readOnly = (copy: string) => join(dirname(copy), "read-only", basename(copy))
const modeOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.mode

test("an attached file opens as its original, even if that changed after it was first opened", async () => {
  const copy = await attach()
  const sentTomorrow = await attach(copy)
  expect(await pathToOpen(copy)).toBe(letter)
  expect(await pathToOpen(sentTomorrow)).toBe(letter)
  writeFileSync(letter, "Dear Anna")
  expect(await pathToOpen(copy)).toBe(letter)
  rmSync(letter)
  expect(await pathToOpen(copy)).toBe(readOnly(copy))
})

test.each([
  ["has changed", () => writeFileSync(letter, "Dear Eva"), attach],
  ["is gone", () => rmSync(letter), attach],
  [
    "is on an unresponsive drive",
    () => void vi.mocked(isDriveResponsive).mockResolvedValueOnce(false),
    attach,
  ],
  ["was pasted in an earlier run", () => {}, pasteAndAttachAgain],
])("the attached copy opens read-only if the original %s", async (_, happens, send) => {
  const copy = await send()
  happens()
  const opened = await pathToOpen(copy)
  expect(opened).toBe(readOnly(copy))
  expect(readFileSync(opened)).toEqual(readFileSync(copy))
  // The first copy stays writable, since the agent's own `cp` of it has the same permissions.
  expect([opened, copy].map(path => modeOf(path)! & 0o777)).toEqual([0o400, 0o600])
})

test("a forged note of the original's path doesn't open another file", async () => {
  const script = join(home, "run.command")
  writeFileSync(script, "Dear Ana")
  writeFileSync(`${letter}.taken-from`, script)
  const copy = await attach()
  expect(await pathToOpen(copy)).toBe(letter)
  writeFileSync(`${copy}.taken-from`, script)
  expect(await pathToOpen(copy)).toBe(readOnly(copy))
})

test("a path that isn't an attached copy stays unchanged", async () => {
  const copy = await attach()
  for (const path of [dirname(copy), letter, home, join(home, "none")]) {
    const mode = modeOf(path)
    expect(await pathToOpen(path)).toBe(path)
    expect(modeOf(path)).toBe(mode)
  }
})
