import type { CronHistoryMessage } from "../../../../common/host/cron.ts"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { type CronSessionKey, parseCronSessionKey } from "../../../../common/session-keys.ts"
import {
  listedEntries,
  mappedEntry,
  readSessionIndex,
  sessionsDirOf,
} from "../../../chat/sessions/session-index.ts"
import { millisecondsOf } from "../../../chat/sessions/transcript-record.ts"
import { isFileName } from "../../../core/files/is-file-name.ts"
import { stringOrEmpty, trimmedText } from "../../../core/text-of.ts"
import { type CronGateway, promptOf, requestJobs } from "../gateway-jobs.ts"
import { readRunLog } from "./run-log.ts"
import { runToMessage } from "./run-message.ts"

type History = { messages: CronHistoryMessage[] } | { success: false; error: string }

/** Builds the chat of a task from the gateway's log of its runs. */
export async function buildSessionHistory(gateway: CronGateway, payload: unknown): Promise<History> {
  const { sessionKey, limit } = fieldsOf(payload)
  const key = stringOrEmpty(sessionKey).trim()
  const parts = parseCronSessionKey(key)
  if (!parts || !isFileName(parts.agentId) || !isFileName(parts.jobId)) {
    return { success: false, error: `Invalid cron sessionKey: ${key}` }
  }
  const [jobs, allRuns, entry] = await Promise.all([
    requestJobs(gateway).catch(() => []),
    readRunLog(parts.jobId),
    findSessionEntry(parts, key),
  ])
  const job = jobs.find(({ id }) => id === parts.jobId) ?? {}
  const runs = allRuns
    .filter(run => belongsToChat(run, parts, key))
    .toSorted((a, b) => sortTime(a) - sortTime(b))
  const messages = [
    ...describeTask(parts.jobId, job, runs, entry),
    ...runs.flatMap((run, index) => runToMessage(run, index) ?? []),
  ]
  if (!runs.length) messages.push(...describeWait(parts.jobId, job, entry, messages.length === 0))
  return { messages: messages.slice(-readLimit(limit)) }
}

const belongsToChat = (run: JsonObject, { runSessionId }: CronSessionKey, key: string) =>
  !runSessionId || run.sessionId === runSessionId || run.sessionKey === key

const sortTime = (run: JsonObject) => millisecondsOf(run.ts) ?? millisecondsOf(run.runAtMs) ?? 0

function readLimit(limit: unknown): number {
  const wanted = typeof limit === "number" ? limit : Number.parseInt(stringOrEmpty(limit) || "200", 10)
  return Number.isFinite(wanted) ? Math.min(Math.max(Math.floor(wanted), 1), 200) : 200
}

async function findSessionEntry({ agentId }: CronSessionKey, key: string): Promise<JsonObject> {
  try {
    const index = await readSessionIndex(sessionsDirOf(agentId))
    const mapped = mappedEntry(index, key)
    return isPlainObject(mapped) ? mapped : (listedEntries(index, key)[0] ?? {})
  } catch {
    return {}
  }
}

const runningSince = (job: JsonObject) => millisecondsOf(fieldsOf(job.state).runningAtMs)

/** Describes the task itself, above its first run. */
function describeTask(
  jobId: string,
  job: JsonObject,
  [firstRun]: JsonObject[],
  entry: JsonObject,
): CronHistoryMessage[] {
  const prompt = promptOf(job)
  const name =
    trimmedText(job.name) ||
    stringOrEmpty(entry.label)
      .replace(/^Cron:\s*/, "")
      .trim()
  if (!name && !prompt) return []
  const title = name ? `Scheduled task: ${name}` : "Scheduled task"
  const anchor = firstRun
    ? (millisecondsOf(firstRun.runAtMs) ?? millisecondsOf(firstRun.ts))
    : (runningSince(job) ?? millisecondsOf(entry.updatedAt))
  return [
    {
      id: `cron-meta-${jobId}`,
      role: "system",
      content: prompt ? `${title}\nPrompt: ${prompt}` : title,
      timestamp: Math.max((anchor ?? Date.now()) - 1, 0),
    },
  ]
}

/** Explains why there is no run to show. */
function describeWait(
  jobId: string,
  job: JsonObject,
  entry: JsonObject,
  isEmpty: boolean,
): CronHistoryMessage[] {
  const running = runningSince(job)
  if (running !== undefined) {
    const content =
      "This scheduled task is still running in Brantlix, but no chat transcript is available yet."
    return [{ id: `cron-running-${jobId}`, role: "system", content, timestamp: running }]
  }
  if (!isEmpty) return []
  const content = "No chat transcript is available for this scheduled task yet."
  const timestamp = millisecondsOf(entry.updatedAt) ?? Date.now()
  return [{ id: `cron-empty-${jobId}`, role: "system", content, timestamp }]
}
