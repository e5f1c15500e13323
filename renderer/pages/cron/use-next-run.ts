import { useEffect } from "react"
import type { CronJobView } from "../../../common/host/cron.ts"
import { reloadTasks } from "./reload-tasks.ts"
import { useNow } from "./use-now.ts"

const graceMs = 2000

/**
 * Returns when a task runs next. Once that time has passed, returns undefined and reloads the tasks shortly afterwards,
 * when the gateway knows the next run.
 */
export function useNextRun({ enabled, nextRun }: CronJobView) {
  const time = enabled && nextRun ? new Date(nextRun) : undefined
  const now = useNow(time?.getTime())
  const isPast = time !== undefined && time.getTime() <= now
  useEffect(() => {
    if (!isPast) return
    const timer = setTimeout(reloadTasks, graceMs)
    return () => clearTimeout(timer)
  }, [isPast])
  return { now, next: isPast ? undefined : time }
}
