import { sessionHooks } from "../../chat-state/session-hooks.ts"
import type { ExecutionStep } from "../../chat-view/execution-graph/steps.ts"
import type { ShownTurn } from "./conversation.ts"

type Steps = readonly ExecutionStep[]

/**
 * The latest steps of each turn, by session key and turn key: a history that is loaded later may no longer contain
 * them.
 */
const stepsByTurn = new Map<string, Map<string, Steps>>()
sessionHooks.add({
  forget: sessionKeys => {
    for (const key of sessionKeys) stepsByTurn.delete(key)
  },
})

export const cachedSteps = (sessionKey: string, turnKey: string): Steps | undefined =>
  stepsByTurn.get(sessionKey)?.get(turnKey)

export function cacheSteps(sessionKey: string, turns: readonly ShownTurn[]): void {
  const graphs = stepsByTurn.get(sessionKey) ?? new Map<string, Steps>()
  for (const { turn, group } of turns) {
    if (group?.steps.length) graphs.set(turn.key, group.steps)
  }
  if (graphs.size > 0) stepsByTurn.set(sessionKey, graphs)
}
