/*
 * Answers requests about the skills on this computer, their settings and their state in the
 * gateway. Input for the settings is checked first: an update needs a key, and fields of the wrong
 * type are dropped before anything is passed on to be saved. `status` and `update` go straight to
 * the gateway, while `quickAccess` combines its report with the folders and settings and also
 * works without it.
 */
import type { SkillConfigUpdate } from "../../../common/host/skills.ts"
import type { HostService } from "../../../common/host-api.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { trimmedText } from "../../core/text-of.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { createDisabledTest, type RunningSkill } from "./discovery/disabled-skills.ts"
import { listLocalSkills } from "./discovery/local-skills.ts"
import { findQuickAccessSkills } from "./discovery/quick-access.ts"
import { getSkillEntries, getSkillEntry, updateSkillConfigs } from "./entries.ts"
import { hidePlatformKey } from "./hide-platform-key.ts"

type Gateway = Pick<GatewayManager, "rpc" | "getStatus">

/** Creates the actions that find skills, and those for their settings. */
export function createSkillsHostService(gateway: Gateway) {
  return hidePlatformKey({
    local: async () => ({ success: true, skills: await listLocalSkills() }),
    configs: getSkillEntries,
    allConfigs: getSkillEntries,
    // Being `async`, this turns the error of `requireKey` into a rejection instead of throwing at
    // the caller.
    getConfig: async payload => getSkillEntry(requireKey(payload)),
    updateConfig: async payload => updateSkillConfigs([readUpdate(payload, requireKey(payload))]),
    async updateConfigs(payload) {
      // Typed as unknown because the declared type doesn't prove what was sent. Anything but an
      // array counts as no updates.
      const updates: unknown = payload?.updates
      return updateSkillConfigs(
        (Array.isArray(updates) ? updates : []).flatMap(update => {
          // An item without a key is skipped, unlike in `updateConfig`, where it is an error. One
          // bad item therefore doesn't block the others.
          const key = trimmedText(update?.skillKey)
          return key ? [readUpdate(update, key)] : []
        }),
      )
    },
    status: async () => gateway.rpc("skills.status"),
    update: async payload => gateway.rpc("skills.update", payload),
    async quickAccess(payload) {
      const [candidates, entries, running] = await Promise.all([
        findQuickAccessSkills(trimmedText(payload?.workspace), trimmedText(payload?.agentDir)),
        getSkillEntries(),
        runningSkills(gateway),
      ])
      // A skill can be off by its settings or by what the gateway reports, so the test needs both.
      // If the gateway reports nothing, `running` is empty.
      const isOff = createDisabledTest(entries, running)
      const skills = candidates.filter(candidate => !isOff(candidate)).map(({ skill }) => skill)
      return { success: true, skills }
    },
  } satisfies Partial<HostService<"skills">>)
}

/** Returns an empty list while the gateway can't report its skills. */
async function runningSkills(gateway: Gateway): Promise<RunningSkill[]> {
  // The state is checked first to avoid a pointless call, but the gateway can still stop before it
  // answers, hence the `catch` as well.
  if (gateway.getStatus().state !== "running") return []
  try {
    const status = await gateway.rpc("skills.status")
    return isPlainObject(status) && Array.isArray(status.skills) ? status.skills.filter(isPlainObject) : []
  } catch {
    return []
  }
}

function requireKey(payload: unknown): string {
  const key = isPlainObject(payload) && trimmedText(payload.skillKey)
  if (!key) throw new Error("skillKey is required")
  return key
}

/** Reads an update from the page. Fields of the wrong type are left out. */
function readUpdate({ enabled, apiKey, env }: SkillConfigUpdate, skillKey: string): SkillConfigUpdate {
  // Spreading `false` adds nothing, so an invalid field is absent rather than undefined. The
  // conditions look at the type and not the value, so `enabled: false` and an empty `apiKey` are
  // kept.
  return {
    skillKey,
    ...(typeof enabled === "boolean" && { enabled }),
    ...(typeof apiKey === "string" && { apiKey }),
    ...(isPlainObject(env) && { env: textsIn(env) }),
  }
}

/**
 * For example, `{ A: "1", B: 2 }` becomes `{ A: "1" }`.
 */
const textsIn = (env: object): Record<string, string> =>
  Object.fromEntries(Object.entries(env).filter(([, value]) => typeof value === "string"))
