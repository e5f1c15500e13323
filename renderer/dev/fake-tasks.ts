import type { CronJobView } from "../../common/host/cron.ts"
import type { HostService } from "../../common/host-api.ts"
import { withoutUndefined } from "../core/host/methods.ts"
import { urlOptions } from "./url-options.ts"

/**
 * Simulates scheduled tasks of every kind. "?tasks=500" in the page's URL adds more. A schedule with "61" in it is
 * rejected, and a task with "stuck" in its name can't be deleted.
 */

const hourMs = 3_600_000
const iso = (hours: number) => new Date(Date.now() + hours * hourMs).toISOString()

const task = (id: string, fields: Partial<CronJobView>): CronJobView => ({
  id,
  name: "Morning briefing",
  message: "Read my calendar and the notes in Inbox, and tell me in five lines what today asks of me.",
  schedule: { kind: "cron", expr: "0 9 * * *" },
  delivery: { mode: "none" },
  enabled: true,
  agentId: "main",
  createdAt: iso(-100),
  updatedAt: iso(-100),
  ...fields,
})

let tasks: CronJobView[] = [
  task("briefing", { lastRun: { time: iso(-3), success: true, duration: 4100 }, nextRun: iso(21) }),
  task("tests", {
    name: "Nightly tests",
    message: "Run the tests of ~/site-redesign and say what broke since yesterday.",
    schedule: { kind: "cron", expr: "30 2 * * 1-5", tz: "Europe/Lisbon" },
    delivery: { mode: "announce", channel: "telegram", to: "42", accountId: "default" },
    lastRun: { time: iso(-9), success: false, error: "The model refused its key: 401 Unauthorized" },
    nextRun: iso(15),
    agentId: "research",
  }),
  task("stretch", {
    name: "Stand up and stretch (stuck)",
    message: "Remind me to stand up.",
    schedule: { kind: "every", everyMs: 2 * hourMs },
    enabled: false,
  }),
  task("trip", {
    name: "Check in for the flight",
    message: "Open the airline's page and tell me whether the check-in is open.",
    schedule: { kind: "at", at: iso(50) },
    nextRun: iso(50),
  }),
]

const count = Number(urlOptions.get("tasks") ?? 0)
while (tasks.length < count) tasks.push({ ...tasks[tasks.length % 4]!, id: `task-${tasks.length}` })

const wait = (ms: number) => new Promise(finished => setTimeout(finished, ms))

function refuseBadSchedule({ schedule }: { schedule?: string }) {
  if (schedule?.includes("61")) {
    throw new Error(`"${schedule}" is no schedule: Invalid value for minute: 61`)
  }
}

function change(id: string, fields: Partial<CronJobView>): CronJobView {
  tasks = tasks.map(other => (other.id === id ? { ...other, ...fields } : other))
  return tasks.find(other => other.id === id)!
}

export const fakeTasks: Partial<HostService<"cron">> = {
  list: () => tasks,
  create: async input => {
    await wait(300)
    refuseBadSchedule(input)
    const created = task(crypto.randomUUID(), { ...input, nextRun: iso(1) })
    tasks = [...tasks, created]
    return created
  },
  update: async ({ id, input }) => {
    await wait(300)
    refuseBadSchedule(input)
    return change(id, withoutUndefined(input))
  },
  delete: async ({ id }) => {
    if (tasks.find(other => other.id === id)?.name.includes("stuck")) throw new Error("It is stuck.")
    tasks = tasks.filter(other => other.id !== id)
  },
  toggle: ({ id, enabled }) => void change(id, { enabled }),
  trigger: async ({ id }) => {
    await wait(600)
    change(id, { lastRun: { time: iso(0), success: true, duration: 600 } })
  },
  sessionHistory: () => ({ messages: [] }),
}
