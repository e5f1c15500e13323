import { isPlainObject } from "../../../common/plain-object.ts"
import { parseJsonObject } from "../../core/parse-json.ts"
import { trimmedText } from "../../core/text-of.ts"
import { vendorUrl } from "../endpoints.ts"
import { createPkce, randomText } from "./pkce.ts"
import { postForm } from "./post-form.ts"

/** The claim of an access token that identifies the user. */
const identityClaim = "https://api.openai.com/auth"

export interface AuthorizeRequest {
  url: string
  clientId: string
  redirectUri: string
  state: string
  verifier: string
}

export interface OpenAiTokens {
  access: string
  refresh: string
  /** In epoch milliseconds. */
  expires: number
  accountId: string
  email?: string
}

/** Returns the request for OpenAI's sign-in page, which redirects to `redirectUri` with a code. */
export function buildOpenAiAuthorizeRequest(clientId: string, redirectUri: string): AuthorizeRequest {
  const { verifier, challenge } = createPkce()
  const state = randomText(32)
  const query = new URLSearchParams({
    response_type: "code",
    client_id: clientId,
    redirect_uri: redirectUri,
    scope: "openid profile email offline_access",
    code_challenge: challenge,
    code_challenge_method: "S256",
    state,
    id_token_add_organizations: "true",
    codex_cli_simplified_flow: "true",
    originator: "codex_cli_rs",
  })
  return {
    url: `${vendorUrl("openaiSignIn")}/oauth/authorize?${query}`,
    clientId,
    redirectUri,
    state,
    verifier,
  }
}

export async function exchangeOpenAiAuthorizationCode(
  code: string,
  { clientId, redirectUri, verifier }: AuthorizeRequest,
  signal: AbortSignal,
): Promise<OpenAiTokens> {
  const { ok, status, text } = await postForm(`${vendorUrl("openaiSignIn")}/oauth/token`, {
    signal,
    fields: {
      grant_type: "authorization_code",
      client_id: clientId,
      code,
      code_verifier: verifier,
      redirect_uri: redirectUri,
    },
  })
  if (!ok) throw new Error(`OpenAI token exchange failed (${status}): ${text}`)
  const { access_token: access, refresh_token: refresh, expires_in: seconds } = parseJsonObject(text) ?? {}
  if (
    typeof access !== "string" ||
    typeof refresh !== "string" ||
    !access ||
    !refresh ||
    typeof seconds !== "number"
  ) {
    throw new Error("OpenAI token response missing fields")
  }
  return { access, refresh, expires: Date.now() + seconds * 1000, ...userOf(access) }
}

function userOf(accessToken: string): Pick<OpenAiTokens, "accountId" | "email"> {
  const parts = accessToken.split(".")
  const payload = parts.length === 3 ? Buffer.from(parts[1]!, "base64url").toString() : ""
  const claims = parseJsonObject(payload) ?? {}
  const identity = isPlainObject(claims[identityClaim]) ? claims[identityClaim] : {}
  const { chatgpt_account_id, account_id, user_id, sub } = identity
  const ids = [chatgpt_account_id, account_id, user_id, sub, claims.sub].map(trimmedText)
  return { accountId: ids.find(Boolean) ?? "default", email: trimmedText(claims.email) }
}
