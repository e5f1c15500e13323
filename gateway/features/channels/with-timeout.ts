/** Resolves or rejects with `work`, or rejects with the message `timeoutMessage` after `limitMs`. */
export function withTimeout<T>(limitMs: number, work: Promise<T>, timeoutMessage: string): Promise<T> {
  const late = Promise.withResolvers<never>()
  const timer = setTimeout(() => late.reject(new Error(timeoutMessage)), limitMs)
  return Promise.race([work, late.promise]).finally(() => clearTimeout(timer))
}
