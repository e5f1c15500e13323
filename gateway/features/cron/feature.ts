import type { Feature } from "../feature.ts"
import { taskInstructions } from "./instructions.ts"
import { jobFaults } from "./jobs-file.ts"

/** Imported on demand: every command loads this file, but only the running gateway needs the rest. */
const work = () => import("./runtime.ts")

let stopScheduling = () => {}

export const cron: Feature = {
  name: "tasks",
  methods: {
    "cron.list": async params => (await work()).listTasks(params),
    "cron.add": async params => (await work()).addTask(params),
    "cron.update": async params => (await work()).updateTask(params),
    "cron.remove": async params => (await work()).removeTask(params),
    "cron.run": async params => (await work()).runTask(params),
  },
  instructions: taskInstructions,
  problems: jobFaults,
  start: async () => {
    stopScheduling = (await work()).startTasks()
  },
  // Must act immediately: each run that is stopped now releases a slot, and a due task would take it.
  stop: () => stopScheduling(),
}
