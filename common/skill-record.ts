/** What the user set for a skill in the gateway's configuration. */
export interface SkillConfig {
  enabled?: boolean
  apiKey?: string
  env?: Record<string, string>
  [field: string]: unknown
}

export type SkillSource =
  | "brantlix-workspace"
  | "agents-skills-project"
  | "agents-skills-personal"
  | "brantlix-managed"
  | "brantlix-bundled"
  | "external"

export interface SkillRecord {
  id: string
  slug: string
  name: string
  description: string
  enabled: boolean
  icon: string
  version?: string
  author?: string
  config: SkillConfig
  /** Always on. */
  isCore: boolean
  isBundled: boolean
  source: SkillSource
  baseDir: string
  filePath: string
  /** Where the skill was installed from. */
  marketplace?: {
    provider: string
    slug: string
    installedVersion?: string
    manifestPath?: string
    originPath?: string
  }
}

/** A skill as the message field offers it. */
export interface QuickAccessSkill {
  name: string
  aliases?: string[]
  description: string
  source: "workspace" | "brantlix" | "agents" | "legacy" | "external"
  sourceLabel: string
  manifestPath: string
  baseDir: string
}
