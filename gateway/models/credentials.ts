import { readFileSync } from "node:fs"
import { join } from "node:path"
import { ModelError } from "./model.ts"
import type { ModelSettings } from "./resolve.ts"

type Profile = { type?: string; provider?: string; key?: string; access?: string }
type Profiles = {
  profiles?: Record<string, Profile>
  order?: Record<string, string[]>
  lastGood?: Record<string, string>
}
type Pause = { cooldownUntil?: number; disabledUntil?: number; blockedUntil?: number }

/** Stands for the sign-in in the profiles. */
const placeholder = "minimax-oauth"

/** The key or token for a provider; none is fine for an endpoint on this machine. */
export function credentialFor(
  { provider, entry, agentDir }: ModelSettings,
  now = Date.now(),
): string | undefined {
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
  let pausedUntil = 0
  for (const id of ids) {
    const profile = id === undefined ? undefined : profiles[id]
    const secret = profile?.type === "oauth" ? profile.access : profile?.key
    if (!id || profile?.provider !== provider || !secret) continue
    const { cooldownUntil = 0, disabledUntil = 0, blockedUntil = 0 } = usageStats[id] ?? {}
    const until = Math.max(cooldownUntil, disabledUntil, blockedUntil)
    if (until <= now) return secret
    pausedUntil = Math.max(pausedUntil, until)
  }
  const { apiKey } = entry
  if (apiKey && apiKey !== placeholder) return process.env[apiKey] || apiKey
  if (pausedUntil) {
    throw new ModelError(
      "other",
      `The key of ${provider} is not used until ${new Date(pausedUntil).toLocaleString()}`,
    )
  }
  return undefined
}

/** Every key and token that a request to this provider may carry. */
export function secretsOf({ entry, agentDir }: ModelSettings): string[] {
  const { profiles = {} } = readJson<Profiles>(join(agentDir, "auth-profiles.json"))
  const headers = Object.entries(entry.headers ?? {}).filter(([name]) => /auth|key|token|secret/i.test(name))
  const { apiKey } = entry
  const secrets = [
    apiKey && (process.env[apiKey] || apiKey),
    ...headers.map(([, value]) => value.split(" ").at(-1)),
    ...Object.values(profiles).flatMap(({ key, access }) => [key, access]),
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
