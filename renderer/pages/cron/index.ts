import { Clock } from "lucide-react"
import type { PageDefinition } from "../page-definition.ts"

const loadTasks = async () => (await import("./cron-store.ts")).useCronStore.getState().fetchJobs()

let isLoaded = false

export const cronPage: PageDefinition = {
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
