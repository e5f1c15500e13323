import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { CronJobInput, CronJobView } from "../../../common/host/cron.ts"
import { installTestHost } from "../../dev/test-host.ts"
import { useCronStore } from "./cron-store.ts"
import { reloadTasks } from "./reload-tasks.ts"

let host: ReturnType<typeof installTestHost>
const store = useCronStore.getState()
const ids = () => useCronStore.getState().jobs.map(({ id }) => id)

const job = (id: string, fields?: Partial<CronJobView>): CronJobView => ({
  id,
  name: id,
  enabled: true,
  message: "",
  schedule: "",
  delivery: { mode: "none" },
  agentId: "main",
  ...fields,
})

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  host = installTestHost()
  useCronStore.setState({ jobs: [job("a"), job("b")], error: null, loading: false })
})
afterEach(() => {
  host.remove()
  vi.useRealTimers()
})

test("concurrent loads share one request, and a task that the list lacks stays", async () => {
  const both = Promise.all([store.fetchJobs(), store.fetchJobs()])
  const list = await host.call("cron", "list")
  expect(host.waiting()).toEqual([])
  await list.respond([job("c"), job("b")])
  await both
  expect(ids()).toEqual(["c", "b", "a"])
})

test("a failed load keeps the tasks, and its error is shown until the next load", async () => {
  const first = store.fetchJobs()
  await (await host.call("cron", "list")).fail("The disk is full")
  await first
  expect(useCronStore.getState()).toMatchObject({ error: "Error: The disk is full", loading: false })
  expect(ids()).toEqual(["a", "b"])
  store.fetchJobs()
  expect(useCronStore.getState().error).toBeNull()
  await (await host.call("cron", "list")).respond([])
})

test("a deleted task doesn't reappear from a list that was requested before", async () => {
  const fetched = store.fetchJobs()
  const old = await host.call("cron", "list")
  const deleted = store.deleteJob("a")
  await (await host.call("cron", "delete")).respond({})
  await deleted
  await old.respond([job("a"), job("b")])
  await (await host.call("cron", "list")).respond([job("b")])
  await fetched
  expect(ids()).toEqual(["b"])
})

test("after a manual run, the reloaded list replaces all tasks", async () => {
  const triggered = store.triggerJob("a")
  await (await host.call("cron", "trigger")).respond({})
  await (await host.call("cron", "list")).respond([job("a")])
  await triggered
  expect(ids()).toEqual(["a"])
})

test("creating a task throws the gateway's error and leaves the list unchanged", async () => {
  const created = store.createJob({} as CronJobInput)
  const refusal = expect(created).rejects.toThrow('"61 * * * *" is no schedule')
  await (await host.call("cron", "create")).fail('"61 * * * *" is no schedule')
  await refusal
  expect(ids()).toEqual(["a", "b"])
})

test("many tasks that end together reload the list only twice", () => {
  vi.useFakeTimers()
  const fetchJobs = vi.fn(async () => {})
  useCronStore.setState({ fetchJobs })
  for (let count = 0; count < 50; count++) reloadTasks()
  vi.advanceTimersByTime(999)
  expect(fetchJobs).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(10_000)
  expect(fetchJobs).toHaveBeenCalledTimes(2)
  useCronStore.setState({ fetchJobs: store.fetchJobs })
})
