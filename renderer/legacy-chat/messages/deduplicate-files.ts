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

/** The page doesn't know where the home folder is: "~/a/b" counts as every path that ends so. */
export function isSamePath(one: string, other: string): boolean {
  const [first, second] = [one, other].map(path => path.replaceAll("\\", "/")) as [string, string]
  const isInHome = (path: string, whole: string) => path.startsWith("~/") && whole.endsWith(path.slice(1))
  return first === second || isInHome(first, second) || isInHome(second, first)
}
