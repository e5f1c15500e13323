import type { ChatMessage } from "../../chat-state/types.ts"

/**
 * Returns, for each message of a turn, the files that are shown elsewhere. So a file appears only once in a turn: among
 * the changed files or, failing that, with the last message that has it.
 */
export function filesElsewhere(turn: readonly ChatMessage[], changedPaths: readonly string[]): string[][] {
  let shownElsewhere = [...changedPaths]
  return turn
    .toReversed()
    .map(({ _attachedFiles = [] }) => {
      const elsewhere = shownElsewhere
      const own = _attachedFiles.flatMap(({ filePath }) => filePath ?? [])
      if (own.length > 0) shownElsewhere = [...new Set([...shownElsewhere, ...own])]
      return elsewhere
    })
    .toReversed()
}

/**
 * Whether two paths are the same file. The page doesn't know the home folder, so "~/a/b" matches every path that ends
 * in "/a/b".
 */
export function isSamePath(one: string, other: string): boolean {
  const [first, second] = [one, other].map(path => path.replaceAll("\\", "/")) as [string, string]
  const isInHome = (path: string, whole: string) => path.startsWith("~/") && whole.endsWith(path.slice(1))
  return first === second || isInHome(first, second) || isInHome(second, first)
}
