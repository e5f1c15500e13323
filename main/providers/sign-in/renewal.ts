import { oauthClientId, vendorUrl } from "../endpoints.ts"

/** Returns where a vendor's tokens are renewed, and with which client id. */
export function renewalOf(vendorId: string): { tokenUrl: string; clientId: string } {
  if (vendorId === "minimax-portal" || vendorId === "minimax-portal-cn") {
    return { tokenUrl: `${vendorUrl(vendorId)}/oauth/token`, clientId: oauthClientId("minimax") }
  }
  return { tokenUrl: `${vendorUrl("openaiSignIn")}/oauth/token`, clientId: oauthClientId("openai") }
}
