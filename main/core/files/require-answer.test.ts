import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { requireAnswer } from "./require-answer.ts"

test("a network drive that is gone is not waited for, also behind a link, and no other is asked", async () => {
  const folder = mkdtempSync(join(tmpdir(), "gone-"))
  const mounts = join(folder, "mountinfo")
  onTestFinished(() => {
    vi.unstubAllEnvs()
    vi.useRealTimers()
    rmSync(folder, { recursive: true })
  })
  writeFileSync(mounts, `50 32 0:46 / ${folder}/our\\040share rw shared:1 - nfs4 nas:/ rw\n`)
  symlinkSync("our share", join(folder, "team"))
  writeFileSync(join(folder, "test"), "#!/bin/sh\nexec sleep 60\n", { mode: 0o755 })
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`)
  vi.useFakeTimers()
  await requireAnswer(join(folder, "our"), mounts)

  const asked = expect(requireAnswer(join(folder, "team", "a.txt"), mounts)).rejects.toThrow(
    "does not answer",
  )
  await vi.advanceTimersByTimeAsync(10_000)
  await asked
})
