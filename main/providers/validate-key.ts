import type { KeyCheck, ValidateKeyRequest } from "../../common/host/providers.ts"
import { messageOf } from "../core/text-of.ts"
import { getProviderAccount } from "./accounts/records.ts"
import { validateApiKey } from "./check-key.ts"

/** Tries a key, for an account or before there is one. What the request leaves open comes from the account. */
export async function validateKey(request: ValidateKeyRequest): Promise<KeyCheck> {
  const { apiKey, options } = request
  const ids = [request.accountId, request.vendorId, request.providerId]
  const [id] = ids.map(text => text?.trim()).filter(Boolean)
  if (!id || !apiKey) return { valid: false, error: "Invalid providers.validateKey payload" }
  const account = getProviderAccount(id)
  try {
    return await validateApiKey(account?.vendorId ?? request.vendorId?.trim() ?? id, apiKey, {
      baseUrl: options?.baseUrl || account?.baseUrl,
      apiProtocol: options?.apiProtocol || account?.apiProtocol,
    })
  } catch (error) {
    return { valid: false, error: messageOf(error) }
  }
}
