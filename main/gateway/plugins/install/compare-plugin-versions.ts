/**
 * Orders version strings by their release numbers, and by prerelease only if those are equal. Both
 * texts are first parsed into a list of numbers and an optional list of prerelease parts.
 */
const isNumber = (text: string) => /^\d+$/.test(text)

/** Returns a negative number if `a` is older than `b`. A prerelease such as "1.0.0-beta.2" is older than "1.0.0". */
export function comparePluginVersions(a: string, b: string): number {
  const [left, right] = [parse(a), parse(b)]
  for (let at = 0; at < Math.max(left.release.length, right.release.length); at++) {
    const difference = (left.release[at] ?? 0) - (right.release[at] ?? 0)
    if (difference) return difference
  }
  if (left.prerelease && right.prerelease) return comparePrereleases(left.prerelease, right.prerelease)
  // A missing prerelease counts as 1: "1.0.0" against "1.0.0-beta.2" gives 1 - 0, so the release
  // is newer.
  return Number(!left.prerelease) - Number(!right.prerelease)
}

function parse(version: string) {
  const [text = ""] = version.trim().replace(/^v/i, "").split("+")
  // Only the first hyphen separates: "1.0.0-rc-2" gives the release "1.0.0" and the prerelease
  // "rc-2".
  const [release = "", ...rest] = text.split("-")
  return {
    release: release.split(".").map(part => (isNumber(part) ? Number(part) : 0)),
    prerelease: rest.length ? rest.join("-").split(".") : undefined,
  }
}

function comparePrereleases(left: string[], right: string[]): number {
  for (const [at, a] of left.entries()) {
    const b = right[at]
    if (b === undefined) return 1
    if (a === b) continue
    if (isNumber(a) && isNumber(b)) return Number(a) - Number(b)
    // A numeric part is older than a word, so "1.0.0-7" comes before "1.0.0-a".
    if (isNumber(a) !== isNumber(b)) return isNumber(a) ? -1 : 1
    return a.localeCompare(b)
  }
  // All parts of `left` matched, so it is equal or, being shorter, older.
  return left.length - right.length
}
