import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { useSkillsStore } from "./skills.ts"

const maxTrackedCalls = 256

/** The session keys of workshop calls that are changing skills on disk, by session and call. */
const applying = new Map<string, string>()

/** Reloads the list of skills after an agent has changed them with its workshop tool. */
export function trackSkillWorkshopApply(event: RuntimeEvent): void {
  const { sessionKey } = event
  if (!sessionKey) return
  if (event.type === "run.ended") {
    for (const [key, session] of applying) if (session === sessionKey) applying.delete(key)
    return
  }
  if (event.type !== "tool.started" && event.type !== "tool.completed") return
  if (!event.toolCallId || event.name !== "skill_workshop") return

  const key = JSON.stringify([sessionKey, event.toolCallId])
  if (event.type === "tool.started") {
    if ((event.args as { action?: unknown } | null | undefined)?.action !== "apply") return
    applying.set(key, sessionKey)
    if (applying.size > maxTrackedCalls) applying.delete(applying.keys().next().value!)
  } else if (applying.delete(key) && event.isError !== true) {
    useSkillsStore.getState().fetchSkills().catch(console.error)
  }
}
