/** Returns the text that a device, which is a client program of the gateway, signs to connect. */
export function devicePayload(of: {
  id: string
  client: { id: string; mode: string }
  role: string
  scopes: string[]
  signedAt: number
  token: string
  nonce: string
}) {
  const { id, client, role, scopes, signedAt, token, nonce } = of
  return ["v2", id, client.id, client.mode, role, scopes.join(","), signedAt, token, nonce].join("|")
}
