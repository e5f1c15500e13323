import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"

/** Gives a run of the tests a temporary folder of its own, so that nothing of it is left behind. */
export default function setUp() {
  const folder = mkdtempSync(join(tmpdir(), "tessro-tests-"))
  process.env.TMPDIR = folder
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 50 })
}
