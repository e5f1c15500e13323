const runs = 5

/** Runs both in turn. Returns how many times as long the baseline takes (median and range), then the times. */
export async function compare(
  ours: () => Promise<unknown>,
  baseline: () => Promise<unknown>,
): Promise<string> {
  const pairs: { ours: number; baseline: number }[] = []
  for (let run = 0; run < runs; run++) {
    pairs.push({ ours: await time(ours), baseline: await time(baseline) })
  }
  const ratio = spread(pairs.map(pair => pair.baseline / pair.ours))
  const times = `${spread(pairs.map(pair => pair.ours))} ms against ${spread(pairs.map(pair => pair.baseline))} ms`
  return `${ratio} times as fast: ${times}`
}

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** Returns "median (lowest to highest)". */
export function spread(values: number[]): string {
  const sorted = values.toSorted((a, b) => a - b)
  const text = (value: number) => String(Number(value.toPrecision(3)))
  return `${text(sorted[sorted.length >> 1]!)} (${text(sorted[0]!)} to ${text(sorted.at(-1)!)})`
}
