import type { QuickAccessSkill, SkillConfig, SkillRecord } from "../skill-record.ts"

interface Failure {
  success: false
  error: string
}
type Done = { success: true } | Failure

export interface SkillConfigUpdate {
  skillKey: string
  enabled?: boolean
  apiKey?: string
  env?: Record<string, string>
}

export interface MarketplaceCapability {
  mode: string
  canSearch: boolean
  canInstall: boolean
  /** Why `canSearch` or `canInstall` is false: "marketplace-disabled" or "api-key-required". */
  reason?: string
}

/** A skill that the marketplace offers. */
export interface MarketplaceSkill {
  slug: string
  name: string
  description?: string
  version?: string
  author?: string
  /** The URL of an image, or an emoji. */
  icon?: string
  category?: string
  minTessroVersion?: string
}

export interface InstalledSkill {
  slug: string
  version: string
  source: "brantlix-managed"
  baseDir: string
}

/** The result of an update of the platform's own skills, which come as one bundle. None of them ships with Tessro. */
export interface PreinstalledUpdates {
  updated: { slug: string; currentVersion: string; newVersion: string }[]
  skipped: { slug: string; reason: string }[]
  failed: { slug: string; reason: string }[]
}

/** Names an installed skill: by its folder or, failing that, by its key or slug. */
export interface SkillLocation {
  skillKey?: string
  slug?: string
  baseDir?: string
}

/** The error if no source for skill updates is configured. The page translates it by this text. */
export const noSkillBundle = "No skill bundle is set up"

export interface SkillsActions {
  local(): { success: true; skills: SkillRecord[] }
  /** For extensions. `configs` and `allConfigs` are the same action. */
  configs(): Record<string, SkillConfig>
  allConfigs(): Record<string, SkillConfig>
  getConfig(payload: { skillKey: string }): SkillConfig | undefined
  updateConfig(payload: SkillConfigUpdate): Done
  updateConfigs(payload: { updates: SkillConfigUpdate[] }): Done
  /** `status` and `update` return the gateway's response. */
  status(): unknown
  update(payload: Record<string, unknown>): unknown
  quickAccess(payload: { workspace?: string; agentDir?: string }): {
    success: true
    skills: QuickAccessSkill[]
  }

  // Fennory stands for the marketplace in the names of these actions, whichever extension provides it.
  fennoryCapability(): { success: true; capability: MarketplaceCapability } | Failure
  /** Lists what is installed, not what the marketplace offers. */
  fennoryList(): { success: true; results: InstalledSkill[] } | Failure
  fennorySearch(payload: {
    query?: string
    limit?: number
  }): { success: true; results: MarketplaceSkill[] } | Failure
  fennoryInstall(payload: { slug: string; version?: string }): Done
  /** Several skills can have the same slug: `baseDir` tells which one to remove. */
  fennoryUninstall(payload: { slug: string; baseDir?: string }): Done
  fennoryOpenSkillReadme(payload: SkillLocation): Done
  fennoryOpenSkillPath(payload: SkillLocation): Done
  applyPreinstalledUpdatesFromGitHub(): PreinstalledUpdates
}
