import { readFileSync } from "node:fs"
import { join } from "node:path"
import { ModelError } from "./model.ts"
import { accessToken, type SignIn } from "./oauth-tokens.ts"
import type { ModelSettings } from "./resolve-model.ts"

type Profile = SignIn & { type?: string; provider?: string; key?: string }
type Profiles = {
  profiles?: Record<string, Profile>
  order?: Record<string, string[]>
  lastGood?: Record<string, string>
}
type Pause = { cooldownUntil?: number; disabledUntil?: number; blockedUntil?: number }

/** The `apiKey` of a provider whose token is in the profiles. */
const placeholder = "minimax-oauth"

/** Returns the value if the key names an environment variable: the application may have stored the name as a key. */
const resolveKey = (key: string) => process.env[key] || key

/**
 * Returns the API key or token for a provider, or undefined if there is none: a local endpoint needs none. A renewed
 * token is written to `folders`, those of all agents.
 */
export async function credentialFor(
  settings: ModelSettings,
  now = Date.now(),
  folders?: () => string[],
): Promise<string | undefined> {
  const { profile, pausedUntil } = findProfile(settings, now)
  if (profile)
    return profile.type === "oauth"
      ? await accessToken(profile, settings.name, now, folders)
      : resolveKey(profile.key!)
  const { apiKey } = settings.entry
  if (apiKey && apiKey !== placeholder) return resolveKey(apiKey)
  if (pausedUntil) {
    throw new ModelError(
      "other",
      `The key of ${settings.name} is not used until ${new Date(pausedUntil).toLocaleString()}`,
    )
  }
  return undefined
}

/** Returns the first profile that may be used now, or the time from which one may be used again if all are paused. */
function findProfile({ provider, agentDir }: ModelSettings, now: number) {
  const { profiles = {}, order, lastGood } = readJson<Profiles>(join(agentDir, "auth-profiles.json"))
  const { usageStats = {} } = readJson<{ usageStats?: Record<string, Pause> }>(
    join(agentDir, "auth-state.json"),
  )
  const ids = new Set([
    lastGood?.[provider],
    ...(order?.[provider] ?? []),
    `${provider}:default`,
    ...Object.keys(profiles),
  ])
  let pausedUntil: number | undefined
  for (const id of ids) {
    const profile = id === undefined ? undefined : profiles[id]
    const secret = profile?.type === "oauth" ? profile.access : profile?.key
    if (!id || profile?.provider !== provider || !secret) continue
    const { cooldownUntil = 0, disabledUntil = 0, blockedUntil = 0 } = usageStats[id] ?? {}
    const until = Math.max(cooldownUntil, disabledUntil, blockedUntil)
    if (until <= now) return { profile }
    pausedUntil = Math.min(pausedUntil ?? Infinity, until)
  }
  return { pausedUntil }
}

/**
 * Returns the environment variable that the settings name as the key if it isn't set: its name was sent instead. Local
 * endpoints ignore the key, so this matters only once a key was rejected.
 */
export function unsetVariable(settings: ModelSettings): string | undefined {
  const { apiKey = "" } = settings.entry
  const isName = /^[A-Z][A-Z0-9]*(_[A-Z0-9]+)+$/.test(apiKey)
  return isName && !process.env[apiKey] && !findProfile(settings, Date.now()).profile ? apiKey : undefined
}

/** Returns every key and token that a request to this provider may contain. */
export function secretsOf({ entry, agentDir }: ModelSettings): string[] {
  const { profiles = {} } = readJson<Profiles>(join(agentDir, "auth-profiles.json"))
  const headers = Object.entries(entry.headers ?? {}).filter(([name]) => /auth|key|token|secret/i.test(name))
  const { apiKey } = entry
  const secrets = [
    apiKey && resolveKey(apiKey),
    ...headers.map(([, value]) => value.split(" ").at(-1)),
    ...Object.values(profiles).flatMap(({ key, access }) => [key && resolveKey(key), access]),
  ]
  return secrets.flatMap(secret => secret || [])
}

function readJson<T extends object>(path: string): Partial<T> {
  try {
    return (JSON.parse(readFileSync(path, "utf8")) ?? {}) as T
  } catch {
    return {}
  }
}
