import { create } from "zustand"
import type { CronJobInput, CronJobView } from "../../../common/host/cron.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { reuseUnchanged } from "../../core/structural-sharing.ts"

interface CronStore {
  jobs: CronJobView[]
  /** Whether the tasks are being loaded while none is known yet. */
  loading: boolean
  /** Whether a list has arrived yet. */
  isLoaded: boolean
  error: string | null
  /** Never rejects: `error` has the reason. */
  fetchJobs: () => Promise<void>
  createJob: (input: CronJobInput) => Promise<CronJobView>
  /** Fields that `input` leaves out stay as they are. */
  updateJob: (id: string, input: Partial<CronJobInput>) => Promise<void>
  deleteJob: (id: string) => Promise<void>
  toggleJob: (id: string, enabled: boolean) => Promise<void>
  /** Resolves when the run has started and the list is reloaded. */
  triggerJob: (id: string) => Promise<void>
  setJobs: (jobs: CronJobView[]) => void
}

/** The page's copy of the scheduled tasks, which the gateway stores. */
export const useCronStore = create<CronStore>()(set => {
  let pendingFetch: Promise<void> | null = null
  let changeCount = 0

  const change = (next: (jobs: CronJobView[]) => CronJobView[]) => {
    changeCount++
    set(({ jobs }) => ({ jobs: keepJobs(jobs, next(jobs)) }))
  }

  /**
   * Requests the list, and requests it again if a task changed meanwhile: the response can be older than the change,
   * and would undo it here.
   */
  const requestJobs = async (): Promise<CronJobView[]> => {
    const before = changeCount
    const jobs = await hostApi.cron.list()
    return changeCount === before ? jobs : requestJobs()
  }

  const fetch = async () => {
    set(({ jobs, isLoaded }) => ({ error: null, loading: !isLoaded && jobs.length === 0 }))
    try {
      const listed = await requestJobs()
      const ids = new Set(listed.map(({ id }) => id))
      // Keeps tasks that the response lacks: the gateway may not list a new task yet.
      set(({ jobs }) => ({
        jobs: keepJobs(jobs, [...listed, ...jobs.filter(({ id }) => !ids.has(id))]),
        isLoaded: true,
      }))
    } catch (error) {
      set({ error: String(error) })
    }
    set({ loading: false })
  }

  const attempt = async <T>(action: string, work: () => Promise<T>): Promise<T> => {
    try {
      return await work()
    } catch (error) {
      console.error(`Failed to ${action} cron job:`, error)
      throw error
    }
  }

  return {
    jobs: [],
    loading: false,
    isLoaded: false,
    error: null,

    fetchJobs: () => {
      pendingFetch ??= fetch().finally(() => {
        pendingFetch = null
      })
      return pendingFetch
    },
    createJob: input =>
      attempt("create", async () => {
        const agentId = input.agentId ?? useChatStore.getState().currentAgentId
        const created = await hostApi.cron.create({ ...input, agentId })
        change(jobs => [...jobs.filter(({ id }) => id !== created.id), created])
        return created
      }),
    updateJob: (id, input) =>
      attempt("update", async () => {
        const updated = await hostApi.cron.update(id, input)
        change(jobs => jobs.map(job => (job.id === id ? updated : job)))
      }),
    deleteJob: id =>
      attempt("delete", async () => {
        await hostApi.cron.delete(id)
        change(jobs => jobs.filter(job => job.id !== id))
      }),
    toggleJob: (id, enabled) =>
      attempt("toggle", async () => {
        await hostApi.cron.toggle(id, enabled)
        change(jobs => jobs.map(job => (job.id === id ? { ...job, enabled } : job)))
      }),
    triggerJob: id =>
      attempt("trigger", async () => {
        await hostApi.cron.trigger(id)
        const jobs = await requestJobs().catch(() => undefined)
        if (jobs) change(() => jobs)
      }),
    setJobs: jobs => change(() => jobs),
  }
})

/** Reuses the objects of unchanged tasks (structural sharing), so that React renders only the other cards again. */
function keepJobs(before: CronJobView[], after: CronJobView[]): CronJobView[] {
  const known = new Map(before.map(job => [job.id, job]))
  return after.map(job => reuseUnchanged(known.get(job.id), job))
}
