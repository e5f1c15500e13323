import i18next from "i18next"
import { useHostFacts } from "./host-facts.ts"

const known = [
  "fetchTimeoutError",
  "fetchRateLimitError",
  "searchTimeoutError",
  "searchRateLimitError",
  "installTimeoutError",
  "installRateLimitError",
] as const

/** Returns the translation of an error that the store reports as a key, or undefined for other errors. */
export function knownProblem(problem: string): string | undefined {
  const key = known.find(key => key === problem)
  return key && i18next.t(`skills:toast.${key}`, { path: useHostFacts.getState().folder })
}

export function problemText(problem: string): string {
  const text = problem.replace(/^Error: /, "")
  return knownProblem(text) ?? text
}
