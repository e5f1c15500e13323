import { normalizedText } from "./text-snapshots.ts"

const escapePattern = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&")

/** A reply may begin with what its steps have already said. Only the new part is shown. */
export function stripLeadingStepTexts(reply: string, steps: readonly string[]): string {
  let rest = reply
  for (const step of steps) {
    const words = normalizedText(step).split(/\s+/).filter(Boolean).map(escapePattern)
    if (!words.length) continue
    const match = new RegExp(`^\\s*${words.join("\\s+")}\\s*`).exec(rest)
    if (!match) break
    rest = rest.slice(match[0].length)
  }
  return rest.trimStart() === "" || rest === reply ? reply : rest.trimStart()
}
