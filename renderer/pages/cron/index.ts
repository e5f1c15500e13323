import { Clock } from "lucide-react"
import type { Page } from "../page.ts"

const loadTasks = async () => (await import("./store.ts")).useCronStore.getState().fetchJobs()

let isLoaded = false

export const cronPage: Page = {
  path: "/cron",
  load: async () => (await import("./cron-page.tsx")).CronPage,
  sidebar: { icon: Clock, label: "cronTasks", testId: "sidebar-nav-cron" },
  ready: loadTasks,
  on: {
    "gateway:status-changed": ({ state }) => {
      if (isLoaded || state !== "running") return
      isLoaded = true
      return loadTasks()
    },
    "chat:cron-result": async () => (await import("./reload-tasks.ts")).reloadTasks(),
  },
}
