import { appendFileSync, mkdtempSync, rmSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { readLastPieces } from "../main/core/log-tail.ts"
import { compare } from "./measure/compare.ts"

export const name = "The last 200 lines of a 200 MB log, against reading the whole file"

export async function run(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  const path = join(folder, "large.log")
  const line = `[2026-03-04T05:06:07.089Z] [INFO ] ${"What happened, in some words. ".repeat(3)}\n`
  const megabyte = line.repeat(Math.ceil(1_000_000 / line.length))
  for (let size = 0; size < 200; size++) appendFileSync(path, megabyte)
  try {
    return await compare(
      () => readLastPieces(path, 200),
      async () => (await readFile(path, "utf8")).split("\n").slice(-200).join("\n"),
    )
  } finally {
    rmSync(folder, { recursive: true })
  }
}
