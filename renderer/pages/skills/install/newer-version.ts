const parts = (version: string | undefined) =>
  /^v?(\d+)\.(\d+)\.(\d+)(?:[-+].*)?$/
    .exec(version?.trim() ?? "")
    ?.slice(1)
    .map(Number)

/**
 * Whether `offered` is newer than `installed`. False if one of them isn't written like "1.10.0" or "v2.0.0-beta". What
 * follows the three numbers is ignored, so "2.0.0" isn't newer than "2.0.0-beta".
 */
export function isNewerVersion(offered: string | undefined, installed: string | undefined): boolean {
  const [next, last] = [parts(offered), parts(installed)]
  if (!next || !last) return false
  const firstDifference = next.findIndex((part, index) => part !== last[index])
  return firstDifference >= 0 && next[firstDifference]! > last[firstDifference]!
}
