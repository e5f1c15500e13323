import type { ProviderApiProtocol } from "../../../common/provider-account.ts"
import { logger } from "../../core/logger.ts"
import { vendorUrl } from "../endpoints.ts"
import { askProvider, type KeyedRequest, probeProvider } from "./ask-provider.ts"
import type { ClassifiedResponse } from "./classify-response.ts"

interface KeyToCheck {
  vendorId: string
  key: string
  /** The provider's base URL, without trailing slashes. */
  baseUrl: string
}

const prompt = { messages: [{ role: "user", content: "hi" }], max_tokens: 1 }
const bearer = (key: string) => ({ Authorization: `Bearer ${key}` })

/** Users copy this along with the base URL. */
const requestPath = /\/(responses?|chat\/completions)$/

const openAiProbes = {
  "openai-completions": { path: "/chat/completions", isPath: /\/chat\/completions$/, prompt },
  "openai-responses": { path: "/responses", isPath: /\/responses?$/, prompt: { input: "hi" } },
}

/** Whether the provider has only refused to list its models: a company's key often lacks the right to that. */
const lacksListPermission = ({ authFailure, error = "" }: ClassifiedResponse) =>
  Boolean(authFailure) && /\b(scopes?|routes?)\b/i.test(error)

/** Not every provider with OpenAI's API lists its models, so the second request is a prompt. */
export async function checkOpenAiKey(
  { vendorId, key, baseUrl }: KeyToCheck,
  api: Exclude<ProviderApiProtocol, "anthropic-messages">,
): Promise<ClassifiedResponse> {
  const root = baseUrl.replace(requestPath, "")
  const models = await askProvider(vendorId, key, key => ({
    url: `${root}/models?limit=1`,
    headers: bearer(key),
  }))
  const { valid, status, authFailure } = models
  const isSettled = valid || status === undefined || status === 403 || authFailure
  if (isSettled && !lacksListPermission(models)) return models

  logger.info(`[tessro-validate] ${vendorId} /models returned ${status}, falling back to ${api} probe`)
  const { path, isPath, prompt } = openAiProbes[api]
  const url = isPath.test(baseUrl) ? baseUrl : root + path
  return probeProvider(vendorId, key, key => ({ url, headers: bearer(key) }), prompt)
}

export async function checkAnthropicKey({ vendorId, key, baseUrl }: KeyToCheck): Promise<ClassifiedResponse> {
  const base = `${baseUrl.replace(/\/messages$/, "").replace(/\/v1$/, "")}/v1`
  const at =
    (path: string): KeyedRequest =>
    key => ({ url: base + path, headers: { "x-api-key": key, "anthropic-version": "2023-06-01" } })
  const models = await askProvider(vendorId, key, at("/models?limit=1"))
  const isUnknown = models.status === 404 || models.status === 400 || models.obstacle === "webPage"
  if (!isUnknown && !lacksListPermission(models)) return models

  logger.info(`[tessro-validate] ${vendorId} /models returned error, falling back to /messages probe`)
  return probeProvider(vendorId, key, at("/messages"), prompt)
}

export function checkGoogleKey({ vendorId, key, baseUrl }: KeyToCheck): Promise<ClassifiedResponse> {
  return askProvider(vendorId, key, key => ({
    url: `${baseUrl}/models?pageSize=1&key=${encodeURIComponent(key)}`,
    headers: {},
  }))
}

/** Reads the key's own data: OpenRouter lists its models without a key, too. */
export function checkOpenRouterKey({ vendorId, key }: KeyToCheck): Promise<ClassifiedResponse> {
  return askProvider(vendorId, key, key => ({
    url: `${vendorUrl("openrouter")}/auth/key`,
    headers: bearer(key),
  }))
}
