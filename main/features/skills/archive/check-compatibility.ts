/** Throws unless this version of the application is new enough for a skill. A pre-release counts as its release. */
export function checkCompatibility(appVersion: string, minimum: string): void {
  const [ours, needed] = [numbersOf(appVersion), numbersOf(minimum)]
  if (!ours || !needed) throw new Error("Skill compatibility metadata is invalid")
  const different = needed.findIndex((number, index) => number !== ours[index])
  if (different >= 0 && ours[different]! < needed[different]!) {
    throw new Error(`Skill requires Tessro ${minimum} or newer`)
  }
}

function numbersOf(version: string): number[] | undefined {
  const [, ...numbers] = /^v?(\d+)(?:\.(\d+)(?:\.(\d+))?)?(?:[-+].*)?$/.exec(version.trim()) ?? []
  return numbers.length ? numbers.map(number => Number(number ?? 0)) : undefined
}
