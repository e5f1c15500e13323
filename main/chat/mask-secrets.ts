import { getPlatformApiKey } from "../lumarix/key-store.ts"

/** Words alone are no key: one of its parts has letters and digits mixed. */
const apiKey = /(?<![A-Za-z0-9])sk-(?=[\w-]{0,100}?(?=[A-Za-z]*\d)(?=\d*[A-Za-z])[A-Za-z0-9]{8,})[\w-]{8,}/g
const bearerToken = /(?<=\bbearer\s{1,3})(?=\S*\d|\S{32,})[\w.~+/=-]{8,}/gi

/** For texts that may quote a request: providers repeat the key that they refuse. */
export function maskSecrets(text: string): string {
  const masked = text.replace(bearerToken, "[redacted]").replace(apiKey, "[redacted]")
  const platformKey = getPlatformApiKey()
  return platformKey ? masked.replaceAll(platformKey, "[redacted]") : masked
}
