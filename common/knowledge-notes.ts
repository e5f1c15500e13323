/**
 * Paths of notes begin with one of the two roots. Neither is a folder any more: the local root stands for the vault
 * itself, and there are no notes in the cloud yet. `uncategorized` is a folder. The names are the same in all
 * languages.
 */
export const localRoot = "本地知识库"
export const cloudRoot = "云端知识库"
export const uncategorized = "未分类"

const titleField = /^title:(.*)$/m
const heading = /^\uFEFF?#[^\S\n]+(\S.*)$/m

/**
 * Returns a note's title: the first line "title: …", which is mostly in its front matter. Otherwise the text of its
 * first line that begins with a single "#", or the file's name.
 */
export function noteTitle(content: string, relPath: string): string {
  const [, field = ""] = titleField.exec(content) ?? []
  const [, first = ""] = heading.exec(content) ?? []
  return field.trim().replace(/^["']|["']$/g, "") || first.trim() || nameOfNote(relPath)
}

export const nameOfNote = (relPath: string): string =>
  relPath.split("/").at(-1)!.replace(/\.md$/i, "") || relPath

const isHeadedBy = (text: string, title: string) => text.split("\n", 1)[0]!.trimEnd() === `# ${title}`

/** Puts the title above a text, unless the text already starts with it. */
export const withHeading = (title: string, text: string): string =>
  isHeadedBy(text, title) ? text : `# ${title}\n\n${text}`

export const withoutHeading = (title: string, text: string): string =>
  isHeadedBy(text, title) ? text.slice(text.split("\n", 1)[0]!.length).trimStart() : text
