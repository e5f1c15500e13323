import { createHash, randomBytes } from "node:crypto"

export const randomText = (bytes: number) => randomBytes(bytes).toString("base64url")

/** The challenge goes out first. Whoever shows the verifier later is the one who began. */
export function createPkce(): { verifier: string; challenge: string } {
  const verifier = randomText(32)
  return { verifier, challenge: createHash("sha256").update(verifier).digest("base64url") }
}
