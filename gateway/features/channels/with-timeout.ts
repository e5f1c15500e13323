/** Resolves or rejects with `work`, or rejects with the message `timeoutMessage` after `timeoutMs`. */
export function withTimeout<T>(timeoutMs: number, work: Promise<T>, timeoutMessage: string): Promise<T> {
  const timeout = Promise.withResolvers<never>()
  const timer = setTimeout(() => timeout.reject(new Error(timeoutMessage)), timeoutMs)
  return Promise.race([work, timeout.promise]).finally(() => clearTimeout(timer))
}
