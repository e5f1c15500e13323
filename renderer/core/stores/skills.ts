import { create } from "zustand"
import type { MarketplaceSkill, PreinstalledUpdates } from "../../../common/host/skills.ts"
import type { SkillRecord } from "../../../common/skill-record.ts"
import { errorMessage, toAppError } from "../errors.ts"
import { hostApi } from "../host/host-api.ts"
import { type GatewaySkill, mergeGatewaySkills } from "./merge-gateway-skills.ts"
import { logAndRethrow, requireSuccess } from "./require-success.ts"

interface SkillsStore {
  skills: SkillRecord[]
  searchResults: MarketplaceSkill[]
  loading: boolean
  searching: boolean
  /** Like `error`, either a key of the page's translations or the error's own message. */
  searchError: string | null
  /** The slugs that are being installed or removed. */
  installing: Record<string, boolean>
  error: string | null
  skillUpdateApplying: boolean
  /** Returns whether there is a list to show. */
  fetchSkills: () => Promise<boolean>
  searchSkills: (query: string) => Promise<void>
  installSkill: (slug: string, version?: string) => Promise<void>
  uninstallSkill: (slug: string, baseDir?: string) => Promise<void>
  setSkillsEnabled: (skillKeys: string[], enabled: boolean) => Promise<void>
  enableSkill: (skillKey: string) => Promise<void>
  disableSkill: (skillKey: string) => Promise<void>
  applyPreinstalledUpdatesFromGitHub: () => Promise<PreinstalledUpdates>

  // For extensions. No page uses these.
  setSkills: (skills: SkillRecord[]) => void
  updateSkill: (id: string, changes: Partial<SkillRecord>) => void
}

let preinstalledRefresh: Promise<PreinstalledUpdates> | null = null

/** Incremented before each request that enables or disables skills, and again when it has succeeded. */
let switchChangeCount = 0

/** The number of the latest search. Responses to earlier ones are stale. */
let latestSearch = 0

/** Repeats the request if a skill was enabled or disabled in the meantime: the stale response would revert that. */
async function retryIfSwitched<T>(request: () => Promise<T>): Promise<T> {
  const countBefore = switchChangeCount
  const response = await request()
  return countBefore === switchChangeCount ? response : retryIfSwitched(request)
}

export const useSkillsStore = create<SkillsStore>()((set, get) => {
  const whileInstalling = async (slug: string, logMessage: string, work: () => Promise<void>) => {
    set(({ installing }) => ({ installing: { ...installing, [slug]: true } }))
    try {
      await logAndRethrow(logMessage, work())
    } finally {
      set(({ installing: { [slug]: _ended, ...installing } }) => ({ installing }))
    }
  }

  return {
    skills: [],
    searchResults: [],
    loading: false,
    searching: false,
    searchError: null,
    installing: {},
    error: null,
    skillUpdateApplying: false,

    fetchSkills: async () => {
      if (!get().skills.length) set({ loading: true, error: null })
      const local = retryIfSwitched(hostApi.skills.local)
      const status = Promise.allSettled([
        retryIfSwitched(async () => {
          const entries = await gatewaySkills()
          // Waits inside the request, since skills can also be enabled or disabled while the entries wait to be merged.
          await Promise.allSettled([local])
          return entries
        }),
      ])
      try {
        const { skills } = requireSuccess(await local, "Failed to fetch local skills")
        set({ skills: skills ?? [], loading: false, error: null })
        status
          .then(([gateway]) => {
            // Merges into the current list, which may have changed since the request was sent.
            if (gateway.status === "fulfilled") {
              set({ skills: mergeGatewaySkills(get().skills, gateway.value) })
            }
          })
          .catch(error => console.error("Failed to merge gateway skills:", error))
        return true
      } catch (error) {
        console.error("Failed to fetch local skills:", error)
        const [gateway] = await status
        if (gateway.status === "fulfilled") {
          set({ skills: mergeGatewaySkills([], gateway.value), loading: false, error: null })
          return true
        }
        console.error("Failed to fetch gateway skills fallback:", gateway.reason)
        set({ loading: false, error: errorKeyOrMessage(error, "fetch") })
        return false
      }
    },

    searchSkills: async query => {
      const search = ++latestSearch
      const finish = (outcome: Partial<SkillsStore>) => {
        if (search === latestSearch) set({ ...outcome, searching: false })
      }
      set({ searching: true, searchError: null })
      try {
        const { results } = requireSuccess(await hostApi.skills.fennorySearch({ query }), "Search failed")
        finish({ searchResults: results ?? [] })
      } catch (error) {
        finish({ searchError: errorKeyOrMessage(error, "search") })
      }
    },

    installSkill: (slug, version) =>
      whileInstalling(slug, "Install error:", async () => {
        const response = await hostApi.skills.fennoryInstall({ slug, version })
        if (!response.success)
          throw new Error(errorKeyOrMessage(response.error || "Install failed", "install"))
        // An updated skill is already listed, under a key that can differ from its slug.
        const known = get().skills.find(skill => skill.slug === slug)
        await get().setSkillsEnabled([known?.id ?? slug], true)
        await get().fetchSkills()
      }),

    uninstallSkill: (slug, baseDir) =>
      whileInstalling(slug, "Uninstall error:", async () => {
        requireSuccess(await hostApi.skills.fennoryUninstall({ slug, baseDir }), "Uninstall failed")
        await get().fetchSkills()
      }),

    setSkillsEnabled: async (skillKeys, enabled) => {
      if (!skillKeys.length) return
      const isListed = ({ id }: SkillRecord) => skillKeys.includes(id)
      if (!enabled && get().skills.some(skill => skill.isCore && isListed(skill))) {
        throw new Error("Cannot disable core skill")
      }
      const updates = skillKeys.map(skillKey => ({ skillKey, enabled }))
      switchChangeCount++
      requireSuccess(await hostApi.skills.updateConfigs(updates), "Failed to update skill config")
      switchChangeCount++
      set(({ skills }) => ({
        skills: skills.map(skill => (isListed(skill) ? { ...skill, enabled } : skill)),
      }))
    },
    enableSkill: key => logAndRethrow("Failed to enable skill:", get().setSkillsEnabled([key], true)),
    disableSkill: key => logAndRethrow("Failed to disable skill:", get().setSkillsEnabled([key], false)),

    setSkills: skills => set({ skills }),
    updateSkill: (id, changes) =>
      set(({ skills }) => ({
        skills: skills.map(skill => (skill.id === id ? { ...skill, ...changes } : skill)),
      })),

    applyPreinstalledUpdatesFromGitHub: () => {
      const refresh = async () => {
        set({ skillUpdateApplying: true })
        try {
          const {
            updated = [],
            skipped = [],
            failed = [],
          } = (await hostApi.skills.applyPreinstalledUpdatesFromGitHub()) ?? {}
          set({ skillUpdateApplying: false })
          if (updated.length) await get().fetchSkills()
          return { updated, skipped, failed }
        } finally {
          set({ skillUpdateApplying: false })
          preinstalledRefresh = null
        }
      }
      preinstalledRefresh ??= logAndRethrow("Failed to refresh preinstalled skills from GitHub:", refresh())
      return preinstalledRefresh
    },
  }
})

async function gatewaySkills(): Promise<GatewaySkill[] | undefined> {
  return ((await hostApi.skills.status()) as { skills?: GatewaySkill[] } | undefined)?.skills
}

/** Returns a key of the skills page's translations for timeouts and rate limits, and the error's message otherwise. */
function errorKeyOrMessage(error: unknown, operation: "search" | "install" | "fetch"): string {
  const { code } = toAppError(error, { module: "skills", operation })
  if (code === "TIMEOUT") return `${operation}TimeoutError`
  if (code === "RATE_LIMIT") return `${operation}RateLimitError`
  return errorMessage(error)
}
