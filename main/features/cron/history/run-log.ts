import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { JsonObject } from "../../../../common/plain-object.ts"
import { parseJsonObject } from "../../../core/parse-json.ts"
import { getBrantlixHome } from "../../../gateway/config/paths.ts"

/** Returns the gateway's records of a task's finished runs, the oldest first. */
export async function readRunLog(jobId: string): Promise<JsonObject[]> {
  const file = join(getBrantlixHome(), "cron", "runs", `${jobId}.jsonl`)
  const text = await readFile(file, "utf8").catch(() => "")
  return text.split("\n").flatMap(line => {
    const run = parseJsonObject(line)
    const isFinished = run?.action === undefined || run.action === "finished"
    return run?.jobId === jobId && isFinished ? [run] : []
  })
}
