import { join } from "node:path"
import { isObject } from "../config/parse-json.ts"
import { editJsonFile, readTextIfExists } from "../core/files/edit-json-file.ts"
import { log } from "../core/log.ts"
import { agentFolders } from "./agent-folders.ts"
import { ModelError } from "./model.ts"

/** The OAuth tokens of a profile in `auth-profiles.json`. */
export type SignIn = {
  access?: string
  refresh?: string
  expires?: number
  /** Where the token is refreshed, and for which client. */
  tokenUrl?: string
  clientId?: string
}

type Tokens = Required<Pick<SignIn, "access" | "refresh" | "expires">>

const refreshMarginMs = 5 * 60_000
const requestTimeoutMs = 15_000
/** For a service that doesn't say when its token expires. */
const defaultLifetimeMs = 60 * 60_000

/** Pending refreshes, by refresh token: it is often void after its first use, so two runs must not race for it. */
const pendingRefreshes = new Map<string, Promise<Tokens>>()

/** Returns the access token, refreshed if it is about to expire. `name` is the provider's display name. */
export async function accessToken(
  signIn: SignIn,
  name: string,
  now = Date.now(),
  folders = agentFolders,
): Promise<string> {
  const { access = "", expires = Number.POSITIVE_INFINITY, refresh } = signIn
  if (expires - now >= refreshMarginMs) return access
  if (!refresh || !signIn.tokenUrl || !signIn.clientId) throw signInExpiredError(name)
  const pendingRefresh = pendingRefreshes.get(refresh) ?? refreshTokens(signIn, refresh, name, now, folders)
  pendingRefreshes.set(refresh, pendingRefresh)
  try {
    return (await pendingRefresh).access
  } catch (error) {
    // The service is unavailable, but the token is still valid.
    if (expires > now && error instanceof ModelError && error.kind === "unreachable") return access
    throw error
  } finally {
    pendingRefreshes.delete(refresh)
  }
}

const signInExpiredError = (name: string) => new ModelError("refused", `Sign in to ${name} again`)

async function refreshTokens(
  signIn: SignIn,
  refresh: string,
  name: string,
  now: number,
  folders: () => string[],
): Promise<Tokens> {
  const response = await requestTokens(signIn, refresh, name)
  const { access_token: access, refresh_token, expired_in, expires_in } = response
  if (typeof access !== "string" || !access) throw signInExpiredError(name)
  const lifetimeMs = typeof expires_in === "number" ? expires_in * 1000 : defaultLifetimeMs
  const tokens = {
    access,
    refresh: typeof refresh_token === "string" && refresh_token ? refresh_token : refresh,
    expires: typeof expired_in === "number" ? expired_in : now + lifetimeMs,
  }
  for (const folder of folders()) storeTokens(join(folder, "auth-profiles.json"), refresh, tokens)
  return tokens
}

async function requestTokens(
  signIn: SignIn,
  refresh: string,
  name: string,
): Promise<Record<string, unknown>> {
  const body = new URLSearchParams({
    grant_type: "refresh_token",
    refresh_token: refresh,
    client_id: signIn.clientId!,
  })
  let response: Response
  let content: unknown
  try {
    const signal = AbortSignal.timeout(requestTimeoutMs)
    const headers = { accept: "application/json" }
    response = await fetch(signIn.tokenUrl!, { method: "POST", body, headers, signal })
    content = await response.json().catch(() => undefined)
  } catch {
    throw serviceUnavailableError(name)
  }
  if (response.status === 429 || response.status >= 500) throw serviceUnavailableError(name)
  if (!response.ok || !isObject(content)) throw signInExpiredError(name)
  return content
}

const serviceUnavailableError = (name: string) =>
  new ModelError("unreachable", `The sign-in to ${name} could not be renewed: its service does not answer`)

/** Writes the new tokens to every profile that held the old ones. */
function storeTokens(path: string, refresh: string, tokens: Tokens) {
  try {
    if (readTextIfExists(path) === undefined) return
    editJsonFile(path, store => {
      const profiles = isObject(store.profiles) ? Object.entries(store.profiles) : []
      const hasOldToken = (profile: unknown) => isObject(profile) && profile.refresh === refresh
      if (!profiles.some(([, profile]) => hasOldToken(profile))) return undefined
      const renewed = profiles.map(([id, profile]) => [
        id,
        hasOldToken(profile) ? { ...(profile as object), ...tokens } : profile,
      ])
      return { ...store, profiles: Object.fromEntries(renewed) }
    })
  } catch (error) {
    log.error(`A renewed sign-in could not be saved in ${path}: ${(error as Error).message}`)
  }
}
