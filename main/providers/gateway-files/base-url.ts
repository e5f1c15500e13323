import type { GatewayApiProtocol, ProviderAccount } from "../../../common/provider-account.ts"
import { isCustomLike } from "../accounts/legacy-form.ts"

/** Request paths that users copy along with the base URL. The gateway appends them itself. */
const requestPaths: Partial<Record<GatewayApiProtocol, RegExp>> = {
  "openai-responses": /\/responses?$/i,
  "openai-completions": /\/chat\/completions$/i,
  "anthropic-messages": /(\/v1)?\/messages$/i,
}

const azureHost = /\.(openai|cognitiveservices|services\.ai)\.azure\.(com|us|cn)$/
const azurePathForAllModels = /^\/(openai\/v1|anthropic)$|^\/models\b/

/**
 * Replaces a URL of Azure by the one for all models, which takes a key like other providers and needs no API version.
 * Azure's pages first show others: that of a project, or of one model in one version of the API.
 */
export function azureBaseUrl(address: string, api: GatewayApiProtocol | undefined): string {
  const { hostname = "", origin, pathname = "", search } = URL.parse(address) ?? {}
  if (!azureHost.test(hostname) || (azurePathForAllModels.test(pathname) && !search)) return address
  return origin + (api === "anthropic-messages" ? "/anthropic" : "/openai/v1")
}

/** Returns a base URL in the form that the gateway expects. */
export function normalizeProviderBaseUrl(
  { vendorId }: Pick<ProviderAccount, "vendorId">,
  address: string,
  api: GatewayApiProtocol,
): string {
  const url = azureBaseUrl(address.trim().replace(/\/+$/, ""), api)
  if (vendorId.startsWith("minimax-portal")) return miniMaxBaseUrl(url)
  if (!isCustomLike(vendorId)) return url
  const bare = url.replace(requestPaths[api] ?? "", "")
  return vendorId === "ollama" && hasNoPath(bare) ? `${bare}/v1` : bare
}

/** Returns the URL with the path /anthropic, which the gateway needs. MiniMax sends one for each user, with or without. */
export function miniMaxBaseUrl(address: string): string {
  const url = /^https?:\/\//i.test(address) ? address : `https://${address}`
  const bare = url
    .replace(/\/+$/, "")
    .replace(/\/v1$/, "")
    .replace(/\/anthropic$/, "")
    .replace(/\/$/, "")
  return `${bare}/anthropic`
}

const hasNoPath = (url: string) => URL.canParse(url) && new URL(url).pathname === "/"
