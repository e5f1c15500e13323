import { readFileSync, rmSync } from "node:fs"
import { join } from "node:path"
import { app } from "#shell"
import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { writeFileAtomicSync } from "../../../core/files/write-file-atomic.ts"
import { parseJson } from "../../../core/parse-json.ts"
import { canonicalJson } from "./signatures.ts"

const schemaVersion = 1

export interface CachedTask {
  name: string
  /** The gateway's package directory. */
  packageDir: string
  /** Returns what the task depends on, besides the application's version and the gateway's directory. */
  readInputs(): object
  /** Returns false if something failed. The task then runs again at the next launch. */
  run(): Promise<boolean> | boolean
}

export interface CachedTaskResult {
  executed: boolean
  reason: "cache-hit" | "cache-miss" | "task-failed" | "cache-unavailable"
}

/** Runs a task, unless everything that it depends on is as its last success left it. */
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

  // Read again, since the task has changed what it depends on.
  const key = readKey()
  if (!key) return { executed: true, reason: "cache-unavailable" }
  tasks[task.name] = { key, updatedAt: new Date().toISOString() }
  try {
    writeFileAtomicSync(cachePath, `${JSON.stringify({ schemaVersion, tasks }, null, 2)}\n`)
  } catch {
    // The task runs again at the next launch.
  }
  return { executed: true, reason: "cache-miss" }
}

/**
 * Returns undefined if the cache is unreadable. A corrupt file is removed, or every later launch would run all tasks.
 */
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
