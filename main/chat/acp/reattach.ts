import { setTimeout as sleep } from "node:timers/promises"
import { messageOf } from "../../core/text-of.ts"
import { acpLog } from "./acp-log.ts"
import { type AcpState, isShownLoaded, type LivePrompt, type ShownSession } from "./acp-state.ts"
import { ensureConnection } from "./connection.ts"
import { canUseGateway } from "./gateway-ready.ts"
import { endLivePrompt } from "./permissions.ts"
import type { PromptRegistration } from "./recovery-attachment.ts"
import { createReplayFilter } from "./replay-filter.ts"
import { recordOf } from "./session-updates.ts"

/**
 * Follows a run again after its connection was lost, whether its session is shown or not. To be called in the load
 * queue.
 */
export async function reattachRun(
  acp: AcpState,
  attachment: PromptRegistration,
  signal?: AbortSignal,
): Promise<void> {
  const { sessionKey, generation, messageId, workspaceRoot, cwd } = attachment
  const isWanted = () => !signal?.aborted && acp.recovery.activeRecovery(sessionKey)?.messageId === messageId
  const earlier = acp.livePrompts.get(sessionKey)
  if (!isWanted() || earlier?.isReattached) return
  if (earlier) endLivePrompt(acp, earlier)

  const acpSessionId = await reloadOnAgent(acp, { sessionKey, generation }, cwd, isWanted)
  if (!acpSessionId || !isWanted()) return
  const accessGrant = { sessionKey, generation, workspaceRoot, executionCwd: cwd }
  const prompt: LivePrompt = {
    ...{ sessionKey, acpSessionId, generation, messageId, accessGrant },
    isReattached: true,
    stop: new AbortController(),
    questions: new Map(),
  }
  acp.livePrompts.set(sessionKey, prompt)
  acp.generationSeq = Math.max(acp.generationSeq, generation)
  if (isShown(acp, attachment)) {
    Object.assign(acp.shown!, { acpSessionId, isHistorical: false, isBehind: false })
    acp.sessionAccess.commitGrant(accessGrant)
  }
}

const firstPauseMs = 250
const maxPauseMs = 5000

/**
 * Fetches the end of a reply in the background: the run has ended, but the page hasn't got what came after the
 * connection was lost.
 */
export function catchUp(acp: AcpState, ended: Pick<PromptRegistration, "sessionKey" | "generation">): void {
  const { shown } = acp
  if (!shown || shown.isBehind || !isShown(acp, ended) || isShownLoaded(acp)) return
  shown.isBehind = true
  keepFetching(acp, shown).catch(error => acpLog.error(`The end of a reply is missing: ${messageOf(error)}`))
}

/**
 * Retries with growing pauses, however long that takes, until the page has the whole reply or shows another session.
 */
async function keepFetching(acp: AcpState, shown: ShownSession): Promise<void> {
  for (let pause = firstPauseMs; isBehind(acp, shown); pause = Math.min(2 * pause, maxPauseMs)) {
    // In the load queue, waiting for the gateway would keep the user from opening another chat.
    if (canUseGateway(acp)) {
      await fetchMissingUpdates(acp, shown).catch(error =>
        acpLog.warn(`The end of a reply could not be fetched: ${messageOf(error)}`),
      )
    }
    if (isBehind(acp, shown)) await sleep(pause, undefined, { ref: false })
  }
}

const isBehind = (acp: AcpState, shown: ShownSession) =>
  acp.shown === shown && shown.isBehind === true && !acp.isClosed

/** Sends the page what it lacks of the shown session. */
export async function fetchMissingUpdates(acp: AcpState, shown: ShownSession): Promise<void> {
  await acp.enqueueLoad(async () => {
    const cwd = acp.sessionAccess.get(shown.sessionKey, shown.generation)?.executionCwd
    const isWanted = () => isBehind(acp, shown)
    const acpSessionId = cwd && isWanted() && (await reloadOnAgent(acp, shown, cwd, isWanted))
    if (acpSessionId) Object.assign(shown, { acpSessionId, isHistorical: false, isBehind: false })
  })
}

function isShown(
  { shown }: AcpState,
  { sessionKey, generation }: Pick<PromptRegistration, "sessionKey" | "generation">,
) {
  return shown?.sessionKey === sessionKey && shown.generation === generation
}

/**
 * Makes the agent load the session again, unless the agent has it open, and returns the agent's id for it, or undefined
 * if `isWanted` returns false. The page only gets what it doesn't have yet.
 */
async function reloadOnAgent(
  acp: AcpState,
  { sessionKey, generation }: Pick<ShownSession, "sessionKey" | "generation">,
  cwd: string,
  isWanted: () => boolean,
): Promise<string | undefined> {
  // Two concurrent replays would mix. An aborted one continues until the agent has responded.
  await acp.replays.get(sessionKey)?.done
  const link = await ensureConnection(acp)
  const opened = link.opened.get(sessionKey)
  if (opened || !isWanted()) return opened

  const record = recordOf(acp, sessionKey, generation)
  const response = link.connection.agent.request("session/load", {
    sessionId: sessionKey,
    cwd,
    mcpServers: [],
  })
  const done = response.then(
    () => {},
    () => {},
  )
  acp.replays.set(sessionKey, { sessionKey, generation, newPartOf: createReplayFilter(record), done })
  try {
    await response
    link.opened.set(sessionKey, sessionKey)
    return sessionKey
  } finally {
    acp.replays.delete(sessionKey)
  }
}
