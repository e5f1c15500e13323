import { envSetting } from "../../core/env-setting.ts"

/** Where the platform publishes its own skills, and the environment variables that override this. */
const endpoints = {
  /** The API that knows the latest commit. */
  api: { value: "https://api.github.com", variable: "TESSRO_SKILL_BUNDLE_API_URL" },
  /** The server of the bundle itself. */
  download: { value: "https://codeload.github.com", variable: "TESSRO_SKILL_BUNDLE_URL" },
  /** The account that the repository belongs to. Empty, since there is none yet. */
  owner: { value: "", variable: "TESSRO_SKILL_BUNDLE_OWNER" },
  /** The digest of the only bundle that may be installed. */
  sha256: { value: "", variable: "TESSRO_SKILL_BUNDLE_SHA256" },
} as const

export function skillBundleSetting(name: keyof typeof endpoints): string {
  const { value, variable } = endpoints[name]
  return envSetting(variable, value)
}
