import { existsSync, readFileSync, statSync } from "node:fs"
import { basename, join } from "node:path"
import { stateDir, statePath } from "../config/paths.ts"
import type { PromptBlock } from "../protocol/messages.ts"

/** What has an attached file's name in the folder of its chat: the very file, or another one. */
type Namesake = "same" | "other"

/** Bytes. Nobody else is answered while files are compared. */
const mostCompared = 32 * 1024 * 1024

/** Notes the namesakes beside the files, once and for all: later the agent's own results lie there. */
export function noteNamesakes(prompt: PromptBlock[], folder: () => string): PromptBlock[] {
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
    const mayBeSame = found.isFile() && found.size <= mostCompared && found.size === statSync(copy).size
    return mayBeSame && readFileSync(path).equals(readFileSync(copy)) ? "same" : "other"
  } catch {
    // Where nobody can look, a new name is the safe one.
    return "other"
  }
}

const whatToDo: Record<Namesake, string> = {
  same: ", which lies in the folder of this chat too: changes belong into that file",
  other: ". Another file in the folder of this chat has this name: a changed one needs a new name",
}

/** Which of the files are copies, and where a change belongs. */
export function tellCopies(prompt: PromptBlock[]): string | undefined {
  const names = prompt.flatMap(block => {
    const name = nameOfCopy(block)
    const namesake = block._meta?.namesake as Namesake | undefined
    return name ? [`${block.uri} is ${JSON.stringify(name)}${namesake ? whatToDo[namesake] : ""}`] : []
  })
  return names.length ? `${copies}\n${names.join("\n")}` : undefined
}

const copies =
  "These are copies of the user's files. The user never sees a change to a copy: write the changed file into the " +
  "folder of this chat, under its own name, and hand it over."

/** Pictures of the older chat have their names beside them. What another editor names is no copy, nor is a folder. */
function nameOfCopy({ type, uri, name, mimeType, _meta }: PromptBlock): string | undefined {
  const { stagingId, fileName = name } = (_meta?.tarvo ?? {}) as { stagingId?: string; fileName?: string }
  const isCopy = stagingId ? mimeType !== "application/x-directory" : type === "image"
  return uri && isCopy ? fileName : undefined
}

/** A path, or words with paths, in which what was sent has moved along with the home: it gets another name with its user. */
export function inThisHome(text: string): string {
  const names = [".brantlix", basename(stateDir())].map(RegExp.escape).join("|")
  const media = new RegExp(`(?<!\\S)/\\S+/(?:${names})/media(?=/)`, "g")
  return text.replace(media, folder => (existsSync(folder) ? folder : statePath("media")))
}
