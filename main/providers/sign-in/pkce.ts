import { createHash, randomBytes } from "node:crypto"

export const randomText = (bytes: number) => randomBytes(bytes).toString("base64url")

/** The challenge is sent first: only whoever started the sign-in can send the verifier later. */
export function createPkce(): { verifier: string; challenge: string } {
  const verifier = randomText(32)
  return { verifier, challenge: createHash("sha256").update(verifier).digest("base64url") }
}
