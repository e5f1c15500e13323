import type { RunState } from "../../chat-state/types.ts"

/** When the reply that is being written began, in seconds, by session key. It is the same when its chat is left. */
const startTimes = new Map<string, number>()

/** 0 when none is being written. */
export function streamStart({
  currentSessionKey: key,
  sending,
  streamingMessage,
}: Pick<RunState, "sending" | "streamingMessage"> & { currentSessionKey: string }): number {
  if (!sending) {
    startTimes.delete(key)
    return 0
  }
  const start = startTimes.get(key) ?? streamingMessage?.timestamp ?? Date.now() / 1000
  startTimes.set(key, start)
  return start
}
