import { mkdtempSync, readFileSync, realpathSync, rmSync, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { basename, dirname, join } from "node:path"
import { expect, test, vi } from "vitest"
import { pathToOpen } from "./path-to-open.ts"
import { createStagingActions } from "./stage-files.ts"
import { createStagedAttachments } from "./staged-attachments.ts"

const home = realpathSync(mkdtempSync(join(tmpdir(), "open-")))
vi.stubEnv("HOME", home)
const letter = join(home, "letter.odt")

async function attach(path = letter) {
  if (path === letter) writeFileSync(letter, "Dear Ana")
  const attachments = createStagedAttachments()
  const [staged] = await createStagingActions(attachments).stagePaths({ filePaths: [path] })
  return { attachments, copy: staged!.stagedPath }
}
const readOnly = (copy: string) => join(dirname(copy), "read-only", basename(copy))
const modeOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.mode

test("an attached file opens where its user has it, also when they have gone on with it", async () => {
  const { attachments, copy } = await attach()
  expect(await pathToOpen(attachments, copy)).toBe(letter)
  writeFileSync(letter, "Dear Anna")
  expect(await pathToOpen(attachments, copy)).toBe(letter)
  rmSync(letter)
  expect(await pathToOpen(attachments, copy)).toBe(readOnly(copy))
})

test.each([
  ["has changed", () => writeFileSync(letter, "Dear Eva"), attach],
  ["is gone", () => rmSync(letter), attach],
  [
    "is known to an earlier run",
    () => {},
    async () => ({ ...(await attach()), attachments: createStagedAttachments() }),
  ],
  ["is the copy of an earlier run", () => {}, async () => attach((await attach()).copy)],
])("the copy can only be read where the original %s", async (_, happens, send) => {
  const { attachments, copy } = await send()
  happens()
  const opened = await pathToOpen(attachments, copy)
  expect(opened).toBe(readOnly(copy))
  expect(readFileSync(opened)).toEqual(readFileSync(copy))
  // The agent's own `cp` of the first copy has its rights.
  expect([opened, copy].map(path => modeOf(path)! & 0o777)).toEqual([0o400, 0o600])
})

test("everything else opens as it is", async () => {
  const { attachments, copy } = await attach()
  for (const path of [dirname(copy), letter, home, join(home, "none")]) {
    const mode = modeOf(path)
    expect(await pathToOpen(attachments, path)).toBe(path)
    expect(modeOf(path)).toBe(mode)
  }
})
