const parts = (version: string | undefined) =>
  /^v?(\d+)\.(\d+)\.(\d+)(?:[-+].*)?$/
    .exec(version?.trim() ?? "")
    ?.slice(1)
    .map(Number)

/** Whether `offered` comes after `installed`. What isn't written as three numbers can't be compared. */
export function isNewerVersion(offered: string | undefined, installed: string | undefined): boolean {
  const [next, last] = [parts(offered), parts(installed)]
  if (!next || !last) return false
  const place = next.findIndex((part, index) => part !== last[index])
  return place >= 0 && next[place]! > last[place]!
}
