import { randomUUID } from "node:crypto"
import { isPlainObject } from "../../../common/plain-object.ts"
import { parseJsonObject } from "../../core/parse-json.ts"
import { createPkce, randomText } from "./pkce.ts"
import { postForm } from "./post-form.ts"

export interface MiniMaxService {
  address: string
  clientId: string
  signal: AbortSignal
}

export interface DeviceCode {
  userCode: string
  verificationUri: string
  /** Milliseconds between two polls. */
  interval?: number
  /** In epoch milliseconds. */
  expiresAt: number
  verifier: string
}

export interface MiniMaxTokens {
  access: string
  refresh: string
  expires: number
  /** The user's own base URL for models. */
  resourceUrl?: string
  /** Each region renews only its own tokens. */
  tokenUrl: string
}

export async function requestMiniMaxDeviceCode(service: MiniMaxService): Promise<DeviceCode> {
  const { verifier, challenge } = createPkce()
  const state = randomText(16)
  const { ok, statusText, text } = await postForm(`${service.address}/oauth/code`, {
    signal: service.signal,
    headers: { "x-request-id": randomUUID() },
    fields: {
      response_type: "code",
      client_id: service.clientId,
      scope: "group_id profile model.completion",
      code_challenge: challenge,
      code_challenge_method: "S256",
      state,
    },
  })
  if (!ok) throw new Error(`MiniMax OAuth authorization failed: ${text || statusText}`)
  const response = parseJsonObject(text) ?? {}
  const { user_code: userCode, verification_uri: verificationUri, interval, expired_in: expiresAt } = response
  if (typeof userCode !== "string" || !userCode || !isWebAddress(verificationUri)) {
    throw new Error(
      (typeof response.error === "string" && response.error) ||
        "MiniMax OAuth authorization returned an incomplete payload (missing user_code or verification_uri).",
    )
  }
  if (response.state !== state) {
    throw new Error("MiniMax OAuth state mismatch: possible CSRF attack or session corruption.")
  }
  const code = { userCode, verificationUri, expiresAt: Number(expiresAt), verifier }
  return typeof interval === "number" ? { ...code, interval } : code
}

/** Returns undefined until the user has approved the sign-in. */
export async function pollMiniMaxDeviceToken(
  service: MiniMaxService,
  { userCode, verifier }: DeviceCode,
): Promise<MiniMaxTokens | undefined> {
  const tokenUrl = `${service.address}/oauth/token`
  const { ok, text } = await postForm(tokenUrl, {
    signal: service.signal,
    fields: {
      grant_type: "urn:ietf:params:oauth:grant-type:user_code",
      client_id: service.clientId,
      user_code: userCode,
      code_verifier: verifier,
    },
  })
  const response = parseJsonObject(text)
  if (!ok) {
    const reason = isPlainObject(response?.base_resp) && response.base_resp.status_msg
    throw new Error((typeof reason === "string" && reason) || text || unreadable)
  }
  if (!response) throw new Error(unreadable)
  if (response.status === "error") throw new Error("An error occurred. Please try again later")
  if (response.status !== "success") return undefined
  const { access_token: access, refresh_token: refresh, expired_in: expires, resource_url } = response
  if (typeof access !== "string" || typeof refresh !== "string" || !access || !refresh || !expires) {
    throw new Error("MiniMax OAuth returned incomplete token payload.")
  }
  const resourceUrl = typeof resource_url === "string" && resource_url ? resource_url : undefined
  return { access, refresh, expires: Number(expires), resourceUrl, tokenUrl }
}

const isWebAddress = (value: unknown): value is string =>
  typeof value === "string" && /^https?:$/.test(URL.parse(value)?.protocol ?? "")

const unreadable = "MiniMax OAuth failed to parse response."
