import { endpoint, oauthClientId } from "../endpoints.ts"

/** Where the tokens of a vendor's sign-in are renewed, and as whom. */
export function renewalOf(vendorId: string): { tokenUrl: string; clientId: string } {
  if (vendorId === "minimax-portal" || vendorId === "minimax-portal-cn") {
    return { tokenUrl: `${endpoint(vendorId)}/oauth/token`, clientId: oauthClientId("minimax") }
  }
  return { tokenUrl: `${endpoint("openaiSignIn")}/oauth/token`, clientId: oauthClientId("openai") }
}
