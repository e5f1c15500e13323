import { percentDecoded } from "../../../core/file-urls.ts"

/** Returns a display name for an untrusted path or URL. */
export function sanitizeAttachmentName(uri: string): string {
  const path = /^[a-z][a-z\d+.-]*:\/\//i.test(uri) ? (URL.parse(uri)?.pathname ?? uri) : uri
  const segment = path.split(/[/\\]/).findLast(part => part !== "") ?? "attachment"
  // Removes control characters, and bidirectional ones that reverse the text around them.
  const name = percentDecoded(segment).replace(/[\p{Cc}\u202a-\u202e\u2066-\u2069]/gu, "")
  return name.slice(0, 200) || "attachment"
}
