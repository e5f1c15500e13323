import { existsSync, readFileSync, statSync } from "node:fs"
import { basename, join } from "node:path"
import { stateDir, statePath } from "../core/paths.ts"
import type { PromptBlock } from "../protocol/messages.ts"

/** How a file in the chat's folder with an attachment's name compares to it: same content, or another file. */
type Namesake = "same" | "other"

/** Bytes. The comparison is synchronous and blocks all other requests. */
const maxComparedBytes = 32 * 1024 * 1024

/**
 * Marks the attachments whose name another file has, in the chat's folder or among the attachments. To be called on
 * arrival: later, the agent's own output lies in the folder.
 */
export function markNamesakes(prompt: PromptBlock[], folder: () => string): PromptBlock[] {
  const names = new Set<string>()
  return prompt.map(block => {
    const name = nameOfCopy(block)
    if (!name) return block
    const namesake = namesakeOf(block.uri!, name, folder) ?? (names.has(name) && "other")
    names.add(name)
    return namesake ? { ...block, _meta: { ...block._meta, namesake } } : block
  })
}

function namesakeOf(copy: string, name: string, folder: () => string): Namesake | undefined {
  try {
    const path = join(folder(), basename(name))
    const found = statSync(path, { throwIfNoEntry: false })
    if (!found) return undefined
    const mayBeSame = found.isFile() && found.size <= maxComparedBytes && found.size === statSync(copy).size
    return mayBeSame && readFileSync(path).equals(readFileSync(copy)) ? "same" : "other"
  } catch {
    // If the file can't be read, a new name is the safe choice.
    return "other"
  }
}

const namesakeNotes: Record<Namesake, string> = {
  same: ", which lies in the folder of this chat too: changes belong into that file",
  other: ". Another file in the folder of this chat has this name: a changed one needs a new name",
}

/** Returns a note for the model: which files are copies of the user's, and where a changed version belongs. */
export function copiesNote(prompt: PromptBlock[]): string | undefined {
  const names = prompt.flatMap(block => {
    const name = nameOfCopy(block)
    const namesake = block._meta?.namesake as Namesake | undefined
    return name ? [`${block.uri} is ${JSON.stringify(name)}${namesake ? namesakeNotes[namesake] : ""}`] : []
  })
  return names.length ? `${copiesIntroduction}\n${names.join("\n")}` : undefined
}

const copiesIntroduction =
  "These are copies of the user's files. The user never sees a change to a copy: write the changed file into the " +
  "folder of this chat, under its own name, and hand it over."

/**
 * Returns the original name of an attached copy. Returns undefined for folders and for files that another ACP client
 * attaches in place. Images of the legacy chat have no `stagingId`.
 */
function nameOfCopy({ type, uri, name, mimeType, _meta }: PromptBlock): string | undefined {
  const { stagingId, fileName = name } = (_meta?.tarvo ?? {}) as { stagingId?: string; fileName?: string }
  const isCopy = stagingId ? mimeType !== "application/x-directory" : type === "image"
  return uri && isCopy ? fileName : undefined
}

/** Corrects the paths of attached media in a text after the home folder has moved, as when its user was renamed. */
export function relocateMedia(text: string): string {
  const names = [".brantlix", basename(stateDir())].map(RegExp.escape).join("|")
  const media = new RegExp(`(?<!\\S)/\\S+/(?:${names})/media(?=/)`, "g")
  return text.replace(media, folder => (existsSync(folder) ? folder : statePath("media")))
}
