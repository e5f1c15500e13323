import { maskKey } from "../../providers/accounts/key-info.ts"
import { getPlatformApiKey } from "../../providers/handed-in.ts"

/** The key of the user's platform account stands in the settings of the platform's skills, and the page needs none. */
export function hidePlatformKey<T>(answer: T): T {
  const key = getPlatformApiKey()
  if (!key || answer === undefined) return answer
  return JSON.parse(JSON.stringify(answer), (_name, value) => (value === key ? maskKey(key) : value))
}
