import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { readJsonFile } from "../../gateway/config/json-files.ts"
import { agentFilePath, changeAgentFile, listAgentIds } from "./agent-files.ts"

export interface ApiKeyProfile {
  type: "api_key"
  provider: string
  key: string
}

export interface OAuthProfile {
  type: "oauth"
  provider: string
  access: string
  refresh: string
  /** In epoch milliseconds. */
  expires: number
  email?: string
  projectId?: string
  /** Where the gateway renews the tokens, and with which client id. */
  tokenUrl?: string
  clientId?: string
}

export type AuthProfile = ApiKeyProfile | OAuthProfile

/** The credentials of one agent. The gateway's file has further fields. */
export interface AuthProfiles {
  version: number
  profiles: Record<string, AuthProfile>
  /** The ids of each provider's profiles, in the order in which they are tried. */
  order?: Record<string, string[]>
  lastGood?: Record<string, string>
}

export const profileIdOf = (provider: string) => `${provider}:default`

export async function readAuthProfiles(agentId = "main"): Promise<AuthProfiles> {
  const content = await readJsonFile(agentFilePath(agentId, "auth-profiles.json"))
  return completed(isPlainObject(content) ? content : {})
}

/** Changes an agent's credentials. `change` returns false to leave the file alone. */
export function changeAuthProfiles(
  agentId: string,
  change: (store: AuthProfiles) => boolean,
): Promise<boolean> {
  return changeAgentFile(agentId, "auth-profiles.json", content => change(completed(content)))
}

function completed(content: JsonObject): AuthProfiles {
  content.version ??= 1
  if (!isPlainObject(content.profiles)) content.profiles = {}
  return content as unknown as AuthProfiles
}

/** Writes a provider's credential into the files of all agents. */
export async function saveAuthProfile(profile: AuthProfile): Promise<void> {
  const { provider } = profile
  const id = profileIdOf(provider)
  const changed: string[] = []
  for (const agentId of await listAgentIds()) {
    const hasChanged = await changeAuthProfiles(agentId, store => {
      const before = JSON.stringify(store)
      store.profiles[id] = profile
      store.order = { ...store.order, [provider]: [...new Set([...(store.order?.[provider] ?? []), id])] }
      store.lastGood = { ...store.lastGood, [provider]: id }
      return JSON.stringify(store) !== before
    })
    if (hasChanged) changed.push(agentId)
  }
  if (!changed.length) return
  const what = profile.type === "oauth" ? "OAuth token" : "API key"
  logger.info(
    `Saved ${what} for provider "${provider}" to Brantlix auth-profiles (agents: ${changed.join(", ")})`,
  )
}

export async function saveApiKeyToAuthProfiles(provider: string, key: string): Promise<void> {
  await saveAuthProfile({ type: "api_key", provider, key })
}

/** Removes a provider's API key from the files of all agents, but keeps a sign-in with the same provider. */
export async function removeApiKeyFromAuthProfiles(provider: string): Promise<void> {
  const agentIds = await listAgentIds()
  for (const agentId of agentIds) {
    await changeAuthProfiles(agentId, store => removeProfile(store, profileIdOf(provider), "api_key"))
  }
  logger.info(
    `Removed API key for provider "${provider}" from Brantlix auth-profiles (agents: ${agentIds.join(", ")})`,
  )
}

/** Removes all of a provider's credentials. Returns whether there were any. */
export function removeProviderProfiles(store: AuthProfiles, provider: string): boolean {
  const ids = Object.keys(store.profiles).filter(id => store.profiles[id]?.provider === provider)
  for (const id of ids) delete store.profiles[id]
  if (ids.length) removeReferences(store, ids)
  return ids.length > 0
}

function removeProfile(store: AuthProfiles, id: string, type: AuthProfile["type"]): boolean {
  const profile = store.profiles[id]
  if (profile && profile.type !== type) return false
  delete store.profiles[id]
  return removeReferences(store, [id]) || profile !== undefined
}

function removeReferences(store: AuthProfiles, ids: string[]): boolean {
  let hasChanged = false
  for (const [provider, order] of Object.entries(store.order ?? {})) {
    const rest = order.filter(id => !ids.includes(id))
    if (rest.length === order.length) continue
    hasChanged = true
    if (rest.length) store.order![provider] = rest
    else delete store.order![provider]
  }
  for (const [provider, id] of Object.entries(store.lastGood ?? {})) {
    if (!ids.includes(id)) continue
    hasChanged = true
    delete store.lastGood![provider]
  }
  return hasChanged
}

export async function getApiKeyFromAuthProfiles(provider: string): Promise<string | null> {
  for (const agentId of await listAgentIds()) {
    const key = findApiKeyInProfiles(await readAuthProfiles(agentId), provider)
    if (key) return key
  }
  return null
}

export function findApiKeyInProfiles(store: AuthProfiles, provider: string): string | null {
  const ids = [
    store.lastGood?.[provider],
    ...(store.order?.[provider] ?? []),
    profileIdOf(provider),
    ...Object.keys(store.profiles),
  ]
  for (const id of ids) {
    const profile = id === undefined ? undefined : store.profiles[id]
    if (profile?.type === "api_key" && profile.provider === provider && profile.key) return profile.key
  }
  return null
}

/** Returns a provider's sign-in with the newest tokens of all agents, since the gateway renews them in these files. */
export async function newestOAuthProfile(provider: string): Promise<OAuthProfile | undefined> {
  let newest: OAuthProfile | undefined
  for (const agentId of await listAgentIds()) {
    const profile = (await readAuthProfiles(agentId)).profiles[profileIdOf(provider)]
    if (profile?.type === "oauth" && profile.access && profile.expires > (newest?.expires ?? 0))
      newest = profile
  }
  return newest
}
