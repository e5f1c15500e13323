/** Resolves or rejects with `work`, or rejects with the message `tooLate` after `limitMs`. */
export function withTimeout<T>(limitMs: number, work: Promise<T>, tooLate: string): Promise<T> {
  const late = Promise.withResolvers<never>()
  const timer = setTimeout(() => late.reject(new Error(tooLate)), limitMs)
  return Promise.race([work, late.promise]).finally(() => clearTimeout(timer))
}
