/**
 * Defines the text by which the page and the main process find a user's turn in a transcript. Both must get exactly the
 * same text, or the turn lacks its duration and its files.
 */

interface TranscriptMessage {
  content?: unknown
  provenance?: unknown
}

const workingDirectoryLine = /^\[Working directory: .*\](?:\r?\n){0,2}/i

/** Removes the line with the working directory that the gateway puts above each prompt. */
export function withoutWorkingDirectory(text: string): string {
  return text.replace(workingDirectoryLine, "")
}

/**
 * Finds the line that the gateway adds for an attached file, such as "[Resource link (Report)] /home/me/report.pdf".
 * The title and the path can be missing.
 */
export const resourceLinks = /(?:^|\n)\[Resource link(?: \((?:\\.|[^\\()[\]])*\))?\](?: .*)?/g

/** Returns a message's text. Of a list of blocks, only texts that aren't blank are included. */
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

/**
 * Whether a message belongs to a notice, which the gateway stores as if another session had sent it. Such a message
 * starts no turn.
 */
export function isInterSessionUserMessage({ content, provenance }: TranscriptMessage): boolean {
  const kind = (provenance as { kind?: unknown } | null | undefined)?.kind
  if (typeof kind === "string" && kind.toLowerCase() === "inter_session") return true
  return /^\[Inter-session message\]\s/.test(contentText(content))
}

/** Returns for each text how often it occurs from there to the end of the list: 1 for its last occurrence. */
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
