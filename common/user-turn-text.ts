/**
 * The text by which both processes recognise a user's turn in a transcript. They must agree on every character,
 * or a turn's duration and files are not found.
 */

interface TranscriptMessage {
  content?: unknown
  provenance?: unknown
}

const workingDirectoryLine = /^\[Working directory: .*\](?:\r?\n){0,2}/i

/** The gateway puts the folder in front of each prompt. */
export function withoutWorkingDirectory(text: string): string {
  return text.replace(workingDirectoryLine, "")
}

/** A file that was sent along stands on a line of its own, with its title and its address. */
export const resourceLinks = /(?:^|\n)\[Resource link(?: \((?:\\.|[^\\()[\]])*\))?\](?: .*)?/g

/** A message's text as it was written: one text, or its text blocks, the blank ones left out. */
export function contentText(content: unknown): string {
  if (typeof content === "string") return content
  if (!Array.isArray(content)) return ""
  return joinTextBlocks(content.map(block => (block?.type === "text" ? block.text : undefined))).trim()
}

export function joinTextBlocks(texts: readonly unknown[]): string {
  return texts.filter(text => typeof text === "string" && text.trim() !== "").join("\n")
}

export function normalizeUserTurnText(text: string): string {
  return withoutWorkingDirectory(text).replaceAll("\r\n", "\n").trim()
}

/** Written by another session's agent, not by the user: it starts no turn. */
export function isInterSessionUserMessage({ content, provenance }: TranscriptMessage): boolean {
  const kind = (provenance as { kind?: unknown } | null | undefined)?.kind
  if (typeof kind === "string" && kind.toLowerCase() === "inter_session") return true
  return /^\[Inter-session message\]\s/.test(contentText(content))
}

/** For each text how often it has occurred from the end up to here: 1 for its last occurrence. */
export function occurrencesFromTail(texts: readonly string[]): number[] {
  const seen = new Map<string, number>()
  return texts
    .toReversed()
    .map(text => {
      const count = (seen.get(text) ?? 0) + 1
      seen.set(text, count)
      return count
    })
    .toReversed()
}
