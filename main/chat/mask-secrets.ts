const bearer = /bearer\s+\S+/gi
const apiKey = /(?<![A-Za-z0-9])sk-[A-Za-z0-9_-]{8,}/g

/** For texts that may quote a request: providers repeat the key that they refuse. */
export function maskSecrets(text: string): string {
  return text.replace(bearer, "[redacted]").replace(apiKey, "[redacted]")
}

export function holdsBearerToken(text: string): boolean {
  return text.search(bearer) >= 0
}
