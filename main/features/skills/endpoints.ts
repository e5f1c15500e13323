import { envSetting } from "../../core/env-setting.ts"

/** Where the platform publishes its own skills, each with the environment variable that sets it. */
const endpoints = {
  /** Tells the latest commit. */
  api: { value: "https://api.github.com", variable: "TESSRO_SKILL_BUNDLE_API_URL" },
  /** Sends the bundle. */
  download: { value: "https://codeload.github.com", variable: "TESSRO_SKILL_BUNDLE_URL" },
  /** The account that the bundle belongs to. There is none yet. */
  owner: { value: "", variable: "TESSRO_SKILL_BUNDLE_OWNER" },
  /** The digest of the bundle that may be installed. */
  sha256: { value: "", variable: "TESSRO_SKILL_BUNDLE_SHA256" },
} as const

export function skillBundleSetting(name: keyof typeof endpoints): string {
  const { value, variable } = endpoints[name]
  return envSetting(variable, value)
}
