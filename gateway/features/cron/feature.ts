import type { Feature } from "../feature.ts"
import { jobFaults } from "./jobs-file.ts"
import { taskInstructions } from "./task-instructions.ts"

/** Imported on demand: every command loads this file, but only the running gateway needs the rest. */
const methods = () => import("./task-methods.ts")

let stopScheduling = () => {}

export const cron: Feature = {
  name: "tasks",
  methods: {
    "cron.list": async params => (await methods()).listTasks(params),
    "cron.add": async params => (await methods()).addTask(params),
    "cron.update": async params => (await methods()).updateTask(params),
    "cron.remove": async params => (await methods()).removeTask(params),
    "cron.run": async params => (await methods()).runTask(params),
  },
  instructions: taskInstructions,
  problems: jobFaults,
  start: async () => {
    stopScheduling = (await import("./start-tasks.ts")).startTasks()
  },
  // Must act immediately: each run that is stopped now releases a slot, and a due task would take it.
  stop: () => stopScheduling(),
}
