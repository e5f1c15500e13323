import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { parseJson } from "../../core/parse-json.ts"
import { stringOrEmpty } from "../../core/text-of.ts"
import { CorruptFileError } from "../../gateway/config/json-files.ts"
import { getBrantlixHome } from "../../gateway/config/paths.ts"

/** What scheduled tasks need of the gateway manager. */
export interface CronGateway {
  rpc(method: string, params?: unknown, timeoutMs?: number): Promise<unknown>
}

/** A task as the gateway stores it. People edit its file, so any field can be missing or invalid. */
export interface GatewayJob extends JsonObject {
  id: string
}

const listTimeoutMs = 8000

export const requestJobs = async (gateway: CronGateway) =>
  jobsIn(await gateway.rpc("cron.list", { includeDisabled: true }, listTimeoutMs))

/**
 * Reads the tasks from the gateway's file, for when the gateway doesn't respond or fails to read them. Throws if the
 * file is corrupt: an empty list would look as if there were no tasks.
 */
export async function readStoredJobs(): Promise<GatewayJob[]> {
  const path = join(getBrantlixHome(), "cron", "cron.json")
  try {
    return jobsIn(parseJson(await readFile(path, "utf8")))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return []
    throw error instanceof SyntaxError ? new CorruptFileError(path) : error
  }
}

/** Leaves out entries without an id, as the gateway does. */
function jobsIn(value: unknown): GatewayJob[] {
  const list = isPlainObject(value) ? value.jobs : value
  return Array.isArray(list) ? list.filter(isJob) : []
}

export const isJob = (value: unknown): value is GatewayJob =>
  isPlainObject(value) && typeof value.id === "string" && value.id !== ""

export const promptOf = ({ payload }: JsonObject): string => {
  const { message, text } = fieldsOf(payload)
  return typeof message === "string" ? message : stringOrEmpty(text)
}
