import { chatTitle } from "../../../common/chat-title.ts"
import type { ChatSessionSummary, ChatState } from "../../chat-state/types.ts"
import { groupSessionsByWorkspace, sessionActivityTime } from "./grouping.ts"
import { type HistoryBucket, historyBucketOf, historyBuckets, midnightBefore } from "./history-buckets.ts"

export interface HistoryRow {
  key: string
  title: string
}

export interface HistoryBlock {
  path: string
  label: string
  count: number
  /** Only the ages that have chats, the most recent first. */
  buckets: { bucket: HistoryBucket; rows: HistoryRow[] }[]
}

export interface HistorySource
  extends Pick<ChatState, "sessions" | "sessionLabels" | "sessionLastActivity" | "sessionUserActivity"> {
  chatWorkspacePath: string
  defaultLabel: string
  now: number
}

/** Builds the content of the history list: the chats by workspace, and in each by age, the latest activity first. */
export function buildHistory(source: HistorySource): HistoryBlock[] {
  const { sessions, sessionLabels, sessionLastActivity, sessionUserActivity, now } = source
  const titled = (session: ChatSessionSummary): HistoryRow => ({
    key: session.key,
    title: chatTitle(session.key, session, sessionLabels[session.key]),
  })
  const listed = sessions.filter(session => isListed(session, source))
  const groups = groupSessionsByWorkspace(
    listed,
    sessionLastActivity,
    source.defaultLabel,
    source.chatWorkspacePath,
  )
  const midnight = midnightBefore(now)
  const position = new Map(sessions.map((session, index) => [session, index]))

  return groups.map(group => {
    const byAge = group.sessions
      .map(({ session }) => ({
        session,
        time: sessionActivityTime(session, sessionLastActivity, sessionUserActivity),
      }))
      .sort((a, b) => b.time - a.time || position.get(a.session)! - position.get(b.session)!)
    const rows = Map.groupBy(byAge, ({ time }) => historyBucketOf(time, now, midnight))
    return {
      path: group.workspacePath,
      label: group.label,
      count: group.sessions.length,
      buckets: historyBuckets.flatMap(bucket => {
        const found = rows.get(bucket)
        return found ? { bucket, rows: found.map(({ session }) => titled(session)) } : []
      }),
    }
  })
}

/** Whether the list shows a chat. A new one is hidden until it is used or named. */
function isListed({ key, createdLocally }: ChatSessionSummary, source: HistorySource): boolean {
  const { sessionLabels, sessionLastActivity, sessionUserActivity } = source
  return !createdLocally || !!(sessionLastActivity[key] || sessionUserActivity[key] || sessionLabels[key])
}
