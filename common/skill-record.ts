/** A skill's settings in the gateway's configuration. */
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
  /** Whether the skill can be neither disabled nor removed. */
  isCore: boolean
  /** Whether the skill ships with the gateway or the application, or was installed from the platform's bundle. */
  isBundled: boolean
  source: SkillSource
  baseDir: string
  filePath: string
  /** Where the skill was installed from, if its folder has a record of that. */
  marketplace?: {
    provider: string
    slug: string
    installedVersion?: string
    manifestPath?: string
    originPath?: string
  }
}

/** Whether the user or an agent has written the skill, so that nothing could restore it once it is deleted. */
export const isOwnSkill = ({ source, isBundled, marketplace }: SkillRecord) =>
  source === "brantlix-managed" && !isBundled && !marketplace?.originPath

/** A skill that the message field offers. */
export interface QuickAccessSkill {
  /** Contains no whitespace, since the user types it as "/name". */
  name: string
  /** Other names of the skill, by which it is also found. */
  aliases?: string[]
  description: string
  source: "workspace" | "brantlix" | "agents" | "legacy" | "external"
  sourceLabel: string
  manifestPath: string
  baseDir: string
}
