/**
 * Installs the artifact in the first argument. The second one is the number of the change on the disk before which this
 * process kills itself.
 */

import fs from "node:fs"
import promises from "node:fs/promises"
import { syncBuiltinESMExports } from "node:module"

const [artifact = "", last] = process.argv.slice(2)
let changes = 0

for (const module of [fs, promises] as unknown as Record<string, (...args: unknown[]) => unknown>[]) {
  for (const name of [
    "mkdir",
    "mkdirSync",
    "rename",
    "renameSync",
    "rm",
    "writeFile",
    "cp",
    "createWriteStream",
  ]) {
    const original = module[name]
    if (!original) continue
    module[name] = (...args) => {
      if (++changes === Number(last)) process.kill(process.pid, "SIGKILL")
      return original(...args)
    }
  }
}
syncBuiltinESMExports()

const { installSkillArchive } = await import("../archive/install-archive.ts")
await installSkillArchive(JSON.parse(artifact))
