import { mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { isDriveResponsive } from "./network-drives.ts"

let folder: string
let mounts: string

const asked = () => readFileSync(join(folder, "asked"), "utf8")
const mount = (place: string, type: string) =>
  writeFileSync(mounts, `50 32 0:46 / ${place.replaceAll(" ", "\\040")} rw shared:1 - ${type} nas:/ rw\n`)

/** The test's `stat` doesn't end until the file "back" exists. */
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "gone-"))
  mounts = join(folder, "mountinfo")
  writeFileSync(join(folder, "asked"), "")
  const script = `#!/bin/sh\necho "$*" >>${folder}/asked\nuntil [ -e ${folder}/back ]; do sleep 0.05; done\n`
  writeFileSync(join(folder, "stat"), script, { mode: 0o755 })
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    vi.useRealTimers()
    rmSync(folder, { recursive: true })
  })
})

test("an unresponsive network drive is checked only once until it is back, also through a symlink", async () => {
  mount(`${folder}/our share`, "nfs4")
  symlinkSync("our share", join(folder, "team"))
  const ask = (name: string) => isDriveResponsive(join(folder, "team", "plans", name), mounts)
  vi.useFakeTimers()
  const first = ask("a.txt")
  await vi.advanceTimersByTimeAsync(5000)
  expect(await first).toBe(false)
  expect(await ask("b.txt")).toBe(false)
  vi.useRealTimers()
  await expect.poll(asked).toBe(`-f ${folder}/our share/plans\n`)

  writeFileSync(join(folder, "back"), "")
  await expect.poll(() => ask("b.txt")).toBe(true)
})

test("a drive with a new connection is checked again, even if the check of the old one still hangs", async () => {
  mount(`${folder}/disk`, "nfs4")
  const ask = () => isDriveResponsive(join(folder, "disk", "a.txt"), mounts)
  vi.useFakeTimers()
  const first = ask()
  await vi.advanceTimersByTimeAsync(5000)
  expect(await first).toBe(false)
  vi.useRealTimers()
  await expect.poll(asked).not.toBe("")
  rmSync(join(folder, "stat"))
  writeFileSync(join(folder, "stat"), "#!/bin/sh\n", { mode: 0o755 })
  expect(await ask()).toBe(false)
  mount(`${folder}/disk`, "cifs")
  expect(await ask()).toBe(true)
  writeFileSync(join(folder, "back"), "")
})

test.each([
  ["fuse.sshfs", true],
  ["cifs", true],
  ["autofs", true],
  ["fuseblk", false],
  ["ext4", false],
])("whether a drive of the type %s is checked before its use: %s", async (type, isAsked) => {
  writeFileSync(join(folder, "back"), "")
  mount(`${folder}/disk`, type)
  await isDriveResponsive(join(folder, "disk", "a.txt"), mounts)
  expect(asked() !== "").toBe(isAsked)
})

test.each(["/", "/nfs"])(
  "the drive at %s isn't checked for each file if the home folder is on it",
  async place => {
    const home = join(folder, "home")
    symlinkSync("/nfs/anna", home)
    vi.stubEnv("HOME", home)
    mount(place, "nfs4")
    await isDriveResponsive(join(home, "a.txt"), mounts)
    expect(asked()).toBe("")
  },
)

test("the gateway has an identical copy of this module", () => {
  const [own, gateways] = ["./network-drives.ts", "../../../gateway/core/files/network-drives.ts"].map(path =>
    readFileSync(join(import.meta.dirname, path), "utf8"),
  )
  expect(own).toBe(gateways)
})
