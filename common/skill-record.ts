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
  /** Came with the gateway or the application. */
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

/** Written by the user or an agent: once it is deleted, nothing brings it back. */
export const isOwnSkill = ({ source, isBundled, marketplace }: SkillRecord) =>
  source === "brantlix-managed" && !isBundled && !marketplace?.originPath

/** A skill as the message field offers it. */
export interface QuickAccessSkill {
  /** Has no white space. */
  name: string
  /** What else it is called. */
  aliases?: string[]
  description: string
  source: "workspace" | "brantlix" | "agents" | "legacy" | "external"
  sourceLabel: string
  manifestPath: string
  baseDir: string
}
