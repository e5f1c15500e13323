export type Timings = Record<string, number>

/** Records how long a task took, even if it fails. Without a name, nothing is recorded. */
export async function timed<T>(
  timings: Timings,
  name: string | undefined,
  task: () => Promise<T> | T,
): Promise<T> {
  const start = performance.now()
  try {
    return await task()
  } finally {
    if (name) timings[name] = Math.round(performance.now() - start)
  }
}
