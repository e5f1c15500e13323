import type { Feature } from "../feature.ts"
import { taskInstructions } from "./instructions.ts"
import { jobFaults } from "./jobs-file.ts"

/** Every command loads this file, and only the running program needs the rest. */
const work = () => import("./runtime.ts")

let leaveClock = () => {}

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
    leaveClock = (await work()).startTasks()
  },
  // At once: each run that is stopped now leaves a place.
  stop: () => leaveClock(),
}
