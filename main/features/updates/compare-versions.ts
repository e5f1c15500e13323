/**
 * Returns a positive number if `a` is newer than `b`, and a negative one if it is older. A release is newer than its
 * pre-releases, which are compared as texts: beta.10 is older than beta.9. So the tenth beta needs another name, such
 * as beta.9.1.
 */
export function compareVersions(a: unknown, b: unknown): number {
  const [coreA, preReleaseA] = partsOf(a)
  const [coreB, preReleaseB] = partsOf(b)
  for (let index = 0; index < Math.max(coreA.length, coreB.length); index++) {
    const difference = (coreA[index] ?? 0) - (coreB[index] ?? 0)
    if (difference) return Math.sign(difference)
  }
  if (preReleaseA === preReleaseB) return 0
  if (!preReleaseA || !preReleaseB) return preReleaseA ? -1 : 1
  return preReleaseA.localeCompare(preReleaseB)
}

function partsOf(version: unknown): [core: number[], ending: string] {
  const [core = "", ending = ""] = String(version ?? "")
    .trim()
    .replace(/^v/i, "")
    .split("-")
  return [core.split(".").map(part => Number.parseInt(part, 10) || 0), ending]
}
