export type Timings = Record<string, number>

/** Notes how long a task took, also when it fails. Without a name it is not noted. */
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
