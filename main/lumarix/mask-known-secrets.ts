/**
 * Masks these secrets in a text: the platform may repeat what it was sent. A short value is only replaced where it
 * stands alone, since "7" would otherwise also disappear from "17".
 */
export function maskKnownSecrets(text: string, values: readonly unknown[]): string {
  const hidden = values.flatMap(value => (typeof value === "string" && value.trim() ? forms(value) : []))
  const patterns = hidden.toSorted((a, b) => b.length - a.length).map(pattern)
  return patterns.length ? text.replace(new RegExp(patterns.join("|"), "g"), "***") : text
}

const forms = (value: string) => [...new Set([value, value.trim(), encodeURIComponent(value)])]

function pattern(value: string): string {
  const escaped = RegExp.escape(value)
  return value.length < 8 ? `(?<![A-Za-z0-9])${escaped}(?![A-Za-z0-9])` : escaped
}
