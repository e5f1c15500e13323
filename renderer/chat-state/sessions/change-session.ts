import { defaultAccountId } from "../../../common/channel-types.ts"
import { agentSessionKey } from "../../../common/session-keys.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { logAndRethrow, requireSuccess } from "../../core/stores/require-success.ts"
import { getChat, setChat } from "../chat-store.ts"
import { workspaceOf } from "../session-workspace.ts"
import type { ChannelSession, SessionFields } from "../types.ts"
import { findSession, withEntry, withoutSessions } from "./chat-list-entries.ts"
import { unlistedSessions } from "./session-tracking.ts"
import { recordTitleOutcome, titleVersion } from "./title-requests.ts"
import { truncateTitle } from "./title-text.ts"

/**
 * Lists a session as existing at the gateway, not only on this page. To be called when the gateway was asked to create
 * it, and for each of its prompts.
 */
export const acknowledgeAcpSessionCreated = (key: string, workspacePath?: string, firstUserText?: string) =>
  setChat(chat => withWrittenSession(chat, key, { workspacePath, text: firstUserText }))

/** Returns the fields that list a session in which the user writes. A new one gets its first text as title. */
export function withWrittenSession(
  { sessions, sessionLabels, sessionUserActivity }: SessionFields,
  key: string,
  { workspacePath, text }: { workspacePath?: string; text?: string },
): Partial<SessionFields> {
  const title = truncateTitle(text)
  const needsTitle = title && !sessionLabels[key]
  unlistedSessions.add(key)
  return {
    sessions: withEntry(sessions, key, { ...(workspacePath && { workspacePath }), createdLocally: false }),
    sessionUserActivity: { ...sessionUserActivity, [key]: Date.now() },
    ...(needsTitle && { sessionLabels: { ...sessionLabels, [key]: title } }),
  }
}

/** Marks the session as existing on this page only, so that its next prompt asks the gateway again to create it. */
export function markSessionNotCreated(key: string): void {
  const { sessions } = getChat()
  if (findSession(sessions, key)) setChat({ sessions: withEntry(sessions, key, { createdLocally: true }) })
}

export async function renameSession(key: string, label: string): Promise<void> {
  const title = label.trim()
  if (!title) throw new Error("Session label cannot be empty")
  await logAndRethrow(
    `[renameSession] API call failed for ${key}:`,
    hostApi.sessions
      .rename(key, title)
      .then(response => requireSuccess(response, "Failed to rename session")),
  )
  const { sessions, sessionLabels, sessionLastActivity } = getChat()
  const session = findSession(sessions, key)
  if (!session) return
  recordTitleOutcome(
    { sessionKey: key, version: titleVersion(session, sessionLastActivity) },
    "backend-label",
  )
  setChat({
    sessions: withEntry(sessions, key, { label: title }),
    sessionLabels: { ...sessionLabels, [key]: title },
  })
}

/** Null resets the session to the agent's default model. */
export async function setSessionModel(key: string, model: string | null): Promise<void> {
  await hostApi.gateway.rpc("sessions.patch", { key, model })
  setChat(({ sessions }) => ({
    sessions: sessions.map(session =>
      session.key === key ? { ...session, model: model ?? undefined } : session,
    ),
  }))
}

/** Lists the chat in which an agent answers a messaging account, before anybody has written there. */
export function upsertChannelSession({ agentId, channelType, accountId, channelName }: ChannelSession): void {
  const account = accountId.trim()
  if (!account) return
  const agent = agentId.trim().toLowerCase() || "main"
  const key = agentSessionKey(agent, channelSessionName({ channelType, accountId: account }))
  const name = (channelName || "Channel").trim()
  const label = account === defaultAccountId ? name : name + account.slice(-6)
  const { sessions, sessionLabels, sessionLastActivity } = getChat()
  if (!findSession(sessions, key)) unlistedSessions.add(key)
  setChat({
    sessions: withEntry(sessions, key, { displayName: label, label, workspacePath: workspaceOf(key) }),
    sessionLabels: { ...sessionLabels, [key]: label },
    sessionLastActivity: { ...sessionLastActivity, [key]: sessionLastActivity[key] ?? Date.now() },
  })
}

/**
 * To be called when a messaging account was removed, or another agent answers it. Removes its unused chats from the
 * list.
 */
export function removeChannelSession(account: Pick<ChannelSession, "channelType" | "accountId">): void {
  const ending = `:${channelSessionName(account)}`
  const { sessions, sessionUserActivity } = getChat()
  const unused = sessions
    .map(({ key }) => key)
    .filter(key => key.endsWith(ending) && unlistedSessions.has(key) && !sessionUserActivity[key])
  for (const key of unused) unlistedSessions.delete(key)
  setChat(chat => withoutSessions(chat, unused))
}

const channelSessionName = ({ channelType, accountId }: Pick<ChannelSession, "channelType" | "accountId">) =>
  `channel-${slug(channelType)}-${slug(accountId)}`

const slug = (text: string) =>
  text
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, "-")
    .replace(/^-+|-+$/g, "") || "default"
