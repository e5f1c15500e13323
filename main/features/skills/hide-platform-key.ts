import { getPlatformApiKey } from "../../lumarix/key-store.ts"
import { maskKey } from "../../providers/accounts/key-info.ts"

/**
 * Masks the key of the user's platform account in the results of all these actions. It is among the settings of the
 * platform's skills, and the page doesn't need it.
 */
export function hidePlatformKey<Actions extends object>(actions: Actions): Actions {
  const hide = (act: (payload: never) => unknown) => async (payload: never) => withoutKey(await act(payload))
  return Object.fromEntries(Object.entries(actions).map(([name, act]) => [name, hide(act)])) as Actions
}

function withoutKey(result: unknown): unknown {
  const key = getPlatformApiKey()
  if (!key || result === undefined) return result
  return JSON.parse(JSON.stringify(result), (_name, value) => (value === key ? maskKey(key) : value))
}
