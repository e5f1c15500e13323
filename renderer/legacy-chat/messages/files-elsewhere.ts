import type { ChatMessage } from "../../chat-state/types.ts"

/**
 * A file shows once in a turn: with the changes, or else beside the last message that has it. For each message of the
 * turn, the files that it leaves to others.
 */
export function filesElsewhere(turn: readonly ChatMessage[], changedPaths: readonly string[]): string[][] {
  let later = [...changedPaths]
  return turn
    .toReversed()
    .map(({ _attachedFiles = [] }) => {
      const elsewhere = later
      const own = _attachedFiles.flatMap(({ filePath }) => filePath ?? [])
      if (own.length > 0) later = [...new Set([...later, ...own])]
      return elsewhere
    })
    .toReversed()
}

/** Tools may name a file as it lies in the workspace. */
export function isSamePath(one: string, other: string): boolean {
  const [short, long] = [one, other]
    .map(path => path.replaceAll("\\", "/").replace(/^\.\//, ""))
    .sort((first, second) => first.length - second.length) as [string, string]
  return long === short || (!/^(?:~?\/|[a-z]:)/i.test(short) && long.endsWith(`/${short}`))
}
