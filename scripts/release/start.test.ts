import { spawnSync } from "node:child_process"
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"

function unpack(programs: Record<string, string>): string {
  const folder = mkdtempSync(join(tmpdir(), "release-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  copyFileSync(join(import.meta.dirname, "start"), join(folder, "start"))
  mkdirSync(join(folder, "bin"))
  for (const [name, text] of Object.entries(programs))
    writeFileSync(join(folder, "bin", name), `#!/bin/sh\ncd "$(dirname "$0")/.."\n${text}\n`, { mode: 0o755 })
  return folder
}

test.for([
  {
    how: "Tessro keeps the terminal of a shell",
    command: "./start 'a b'; true",
    place: "terminal",
  },
  { how: "Tessro leaves a terminal of its own", command: "exec ./start 'a b'", place: "none" },
])("$how", async ({ command, place }) => {
  const folder = unpack({
    node: `
[ "$1" = --version ] && exit
if [ -t 0 ]; then place=terminal; else place=none; fi
for last; do :; done
echo "$place, $last" >started`,
  })

  // Gives the command a terminal, which closes with it.
  spawnSync("script", ["--quiet", "--command", command, "/dev/null"], {
    cwd: folder,
    env: { ...process.env, SHELL: "/bin/sh" },
  })
  const started = () => readFileSync(join(folder, "started"), "utf8")
  await vi.waitFor(() => expect(started()).toBe(`${place}, a b\n`), 10_000)
})

test("a missing libatomic is reported in a desktop notification", () => {
  const folder = unpack({
    node: "echo 'libatomic.so.1: cannot open shared object file' >&2; exit 127",
    busctl: 'for word; do echo "$word"; done >notified',
  })
  const env = { ...process.env, PATH: `${folder}/bin:${process.env.PATH}` }
  const { status, stderr } = spawnSync(join(folder, "start"), { env, encoding: "utf8" })
  expect(status).toBe(1)
  expect(stderr).toContain("sudo apt install libatomic1")
  expect(readFileSync(join(folder, "notified"), "utf8")).toContain(`Tessro could not start\n${stderr}`)
})
