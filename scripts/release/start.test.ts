import { spawnSync } from "node:child_process"
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"

test.for([
  { how: "from a shell it stays in its terminal", command: "./start 'a b'; true", place: "terminal" },
  { how: "it leaves a terminal of its own", command: "exec ./start 'a b'", place: "none" },
])("$how", async ({ command, place }) => {
  const folder = mkdtempSync(join(tmpdir(), "release-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  copyFileSync(join(import.meta.dirname, "start"), join(folder, "start"))
  mkdirSync(join(folder, "bin"))
  const node = `#!/bin/sh
[ "$1" = --version ] && exit
if [ -t 0 ]; then place=terminal; else place=none; fi
for last; do :; done
echo "$place, $last" >"${folder}/started"
`
  writeFileSync(join(folder, "bin/node"), node, { mode: 0o755 })

  // Gives the command a terminal, which closes with it.
  spawnSync("script", ["--quiet", "--command", command, "/dev/null"], {
    cwd: folder,
    env: { ...process.env, SHELL: "/bin/sh" },
  })
  const started = () => readFileSync(join(folder, "started"), "utf8")
  await vi.waitFor(() => expect(started()).toBe(`${place}, a b\n`), 10_000)
})
