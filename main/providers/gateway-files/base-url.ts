import type { GatewayApiProtocol, ProviderAccount } from "../../../common/provider-account.ts"
import { isCustomLike } from "../accounts/legacy-form.ts"

/** What users copy along with an address. The gateway adds it itself. */
const requestPaths: Partial<Record<GatewayApiProtocol, RegExp>> = {
  "openai-responses": /\/responses?$/i,
  "openai-completions": /\/chat\/completions$/i,
  "anthropic-messages": /(\/v1)?\/messages$/i,
}

/** Azure shows with each model an address for that one and one version of its protocol. */
const azureRequest = /\/openai\/[^?]*\?api-version=[\w-]+$/i

/** The one that Azure has for all models takes a key as others do, and needs no version. */
export const withoutVersion = (url: string) => url.replace(azureRequest, "/openai/v1")

/** An address in the form in which the gateway wants it. */
export function normalizeProviderBaseUrl(
  { vendorId }: Pick<ProviderAccount, "vendorId">,
  address: string,
  api: GatewayApiProtocol,
): string {
  const url = withoutVersion(address.trim().replace(/\/+$/, ""))
  if (vendorId.startsWith("minimax-portal")) return miniMaxModelAddress(url)
  if (!isCustomLike(vendorId)) return url
  const bare = url.replace(requestPaths[api] ?? "", "")
  return vendorId === "ollama" && hasNoPath(bare) ? `${bare}/v1` : bare
}

/** MiniMax names an address for each user, with this path or another. */
export function miniMaxModelAddress(address: string): string {
  const url = /^https?:\/\//i.test(address) ? address : `https://${address}`
  const bare = url
    .replace(/\/+$/, "")
    .replace(/\/v1$/, "")
    .replace(/\/anthropic$/, "")
    .replace(/\/$/, "")
  return `${bare}/anthropic`
}

const hasNoPath = (url: string) => URL.canParse(url) && new URL(url).pathname === "/"
