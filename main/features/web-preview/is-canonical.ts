import { canonicalLocalHtmlUrl } from "../../core/files/local-html-url.ts"

export function isCanonicalLocalHtmlUrl(url: string): boolean {
  try {
    return canonicalLocalHtmlUrl(url) === url
  } catch {
    return false
  }
}
