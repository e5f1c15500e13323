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

/** The page's own sentence for one of the failures that the store names by a key. */
export function knownProblem(problem: string): string | undefined {
  const key = known.find(key => key === problem)
  return key && i18next.t(`skills:toast.${key}`, { path: useHostFacts.getState().folder })
}

export function problemText(problem: string): string {
  const text = problem.replace(/^Error: /, "")
  return knownProblem(text) ?? text
}
