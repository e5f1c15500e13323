import { useEffect } from "react"
import type { CronJobView } from "../../../common/host/cron.ts"
import { reloadTasks } from "./reload-tasks.ts"
import { useNow } from "./use-now.ts"

const graceMs = 2000

/** When a task runs next. One that has passed is of no use: soon after it, the gateway knows the next. */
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
