import { readFileSync, rmSync } from "node:fs"
import { join } from "node:path"
import { app } from "#shell"
import { writeFileAtomicSync } from "../../../core/files/write-file-atomic.ts"
import { parseJson } from "../../../core/parse-json.ts"
import { isPlainObject, type JsonObject } from "../../../core/plain-object.ts"
import { canonicalJson } from "./signatures.ts"

const schemaVersion = 1

export interface CachedTask {
  name: string
  /** The gateway's. */
  packageDir: string
  /** What the task depends on, besides the versions of the application and the gateway. */
  readInputs(): object
  /** False when something failed: then it runs again next time. */
  run(): Promise<boolean> | boolean
}

export interface CachedTaskResult {
  executed: boolean
  reason: "cache-hit" | "cache-miss" | "task-failed" | "cache-unavailable"
}

/** Leaves out a task that would find everything as its last success left it. */
export async function runCachedMaintenanceTask(
  task: CachedTask,
  cachePath = join(app.getPath("userData"), "gateway-prelaunch-maintenance-cache.json"),
): Promise<CachedTaskResult> {
  const readKey = () => {
    const { name, packageDir: brantlixDir } = task
    const known = { schemaVersion, task: name, appVersion: app.getVersion(), brantlixDir }
    try {
      return canonicalJson({ ...known, ...task.readInputs() })
    } catch {
      return undefined
    }
  }
  const tasks = readTasks(cachePath)
  const before = readKey()
  if (!tasks || !before) {
    await task.run()
    return { executed: true, reason: "cache-unavailable" }
  }
  const last = tasks[task.name]
  if (isPlainObject(last) && last.key === before) return { executed: false, reason: "cache-hit" }
  if (!(await task.run())) return { executed: true, reason: "task-failed" }

  // The task has changed what it depends on.
  const key = readKey()
  if (!key) return { executed: true, reason: "cache-unavailable" }
  tasks[task.name] = { key, updatedAt: new Date().toISOString() }
  try {
    writeFileAtomicSync(cachePath, `${JSON.stringify({ schemaVersion, tasks }, null, 2)}\n`)
  } catch {
    // Then it runs again next time.
  }
  return { executed: true, reason: "cache-miss" }
}

/** Undefined when the file is damaged. It is removed then, or every later launch would do everything anew. */
function readTasks(path: string): JsonObject | undefined {
  try {
    const cache = parseJson(readFileSync(path, "utf8"))
    return isPlainObject(cache) && cache.schemaVersion === schemaVersion && isPlainObject(cache.tasks)
      ? cache.tasks
      : {}
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return {}
    if (error instanceof SyntaxError) rmSync(path, { force: true })
    return undefined
  }
}
