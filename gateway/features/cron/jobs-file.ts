import { parseObject } from "../../config/parse-json.ts"
import { readTextIfExists } from "../../core/files/edit-json-file.ts"
import { replacePrivateFile } from "../../core/files/replace-file.ts"
import { gatewayPath } from "../../core/paths.ts"
import { clockTime } from "./clock.ts"
import { type Job, type JobState, jobSchema, nextRunTime } from "./job.ts"

/** An element of the file, as stored and as a task. `fault` is the reason if the task never runs on schedule. */
type Entry = { raw: unknown; job?: Job; fault?: string }
type Content = { text?: string; others: object; entries: Entry[] }

const file = () => gatewayPath("cron", "cron.json")

let cached: Content | undefined

/** Uses the cache only if the file's text is unchanged, since users edit it, too. */
function load(): Content {
  const text = readTextIfExists(file())
  if (cached && cached.text === text) return cached
  try {
    const { jobs, ...others } = parseObject(text ?? "{}")
    const ids = new Set<string>()
    const entries = (Array.isArray(jobs) ? jobs : []).map((raw): Entry => {
      const entry = entryOf(raw)
      const id = entry.job?.id ?? ""
      if (ids.has(id)) return { raw, fault: `Another task has the id "${id}" too` }
      if (id) ids.add(id)
      return entry
    })
    cached = { text, others, entries }
    return cached
  } catch (error) {
    throw new Error(`${file()} cannot be read, ${(error as Error).message}`)
  }
}

function entryOf(raw: unknown): Entry {
  const { data: job } = jobSchema.safeParse(raw)
  if (!job) return { raw, fault: "A task has no id, or one that cannot be the name of a file" }
  const withState = (more: JobState) => ({ ...job, state: { ...job.state, ...more } })
  try {
    return { raw, job: withState({ nextRunAtMs: nextRunTime(job, clockTime()) }) }
  } catch (error) {
    const fault = (error as Error).message
    return {
      raw,
      job: withState({ nextRunAtMs: undefined, lastStatus: "error", lastError: fault }),
      fault: `"${job.name || job.id}": ${fault}`,
    }
  }
}

/** Changes the file. If somebody else writes it in the meantime, `change` runs again on the new entries. */
function editEntries(change: (entries: Entry[]) => Entry[]) {
  for (;;) {
    const { text: before, others, entries } = load()
    const changed = change(entries)
    if (changed.length === entries.length && changed.every((entry, index) => entry === entries[index])) return
    const text = JSON.stringify({ ...others, jobs: changed.map(({ raw }) => raw) }, null, 2)
    if (!replacePrivateFile(file(), text, () => readTextIfExists(file()) === before)) continue
    cached = { text, others, entries: changed }
    return
  }
}

const jobsIn = ({ entries }: Content): Job[] => entries.flatMap(({ job }) => job ?? [])

/** Returns the tasks in the file. Throws if it isn't valid JSON. */
export const readJobs = () => jobsIn(load())

/** Returns the tasks as they were last read. Never throws. */
export const cachedJobs = () => (cached ? jobsIn(cached) : [])

export const findJob = (id: string): Job | undefined => readJobs().find(job => job.id === id)

/** Returns a line for each problem that keeps tasks from running. */
export function jobFaults(): string[] {
  try {
    return load().entries.flatMap(({ fault }) => (fault ? `cron/cron.json: ${fault}` : []))
  } catch (error) {
    return [(error as Error).message]
  }
}

/** Sets the fields that `change` returns for a task. If it returns undefined, the task stays as it is. */
export function changeJobs(change: (job: Job) => Partial<Job> | undefined) {
  editEntries(entries =>
    entries.map(entry => {
      const fields = entry.job && change(entry.job)
      return fields ? withNextTime({ ...(entry.raw as object), ...fields }) : entry
    }),
  )
}

export const changeState = (id: string, change: (state: JobState) => Partial<JobState>) =>
  changeJobs(({ id: other, state }) => (other === id ? { state: { ...state, ...change(state) } } : undefined))

export const addJob = (job: Omit<Job, "state">) => editEntries(entries => [...entries, withNextTime(job)])

export const removeJob = (id: string) => editEntries(entries => entries.filter(({ job }) => job?.id !== id))

/** Stores the next time with the task: without it, nobody would notice after a restart that it was missed. */
function withNextTime(raw: object): Entry {
  const entry = entryOf(raw)
  return entry.fault ? entry : { ...entry, raw: { ...raw, state: entry.job?.state } }
}
