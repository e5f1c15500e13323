import { percentDecoded } from "../../../core/file-addresses.ts"

/** A name to show for a path or address that somebody else wrote. */
export function sanitizeAttachmentName(uri: string): string {
  const path = /^[a-z][a-z\d+.-]*:\/\//i.test(uri) ? (URL.parse(uri)?.pathname ?? uri) : uri
  const segment = path.split(/[/\\]/).findLast(part => part !== "") ?? "attachment"
  // Control characters, and those that turn the direction of the text around them.
  const name = percentDecoded(segment).replace(/[\p{Cc}\u202a-\u202e\u2066-\u2069]/gu, "")
  return name.slice(0, 200) || "attachment"
}
