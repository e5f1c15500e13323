/** The folders' names on disk and in every path, whatever the user's language. */
export const localRoot = "本地知识库"
export const cloudRoot = "云端知识库"
export const uncategorized = "未分类"

const titleField = /^title:(.*)$/m
const heading = /^\uFEFF?#[^\S\n]+(\S.*)$/m

export function noteTitle(content: string, relPath: string): string {
  const [, field = ""] = titleField.exec(content) ?? []
  const [, first = ""] = heading.exec(content) ?? []
  return field.trim().replace(/^["']|["']$/g, "") || first.trim() || nameOfNote(relPath)
}

export const nameOfNote = (relPath: string): string =>
  relPath.split("/").at(-1)!.replace(/\.md$/i, "") || relPath

const isHeadedBy = (text: string, title: string) => text.split("\n", 1)[0]!.trimEnd() === `# ${title}`

/** A text that begins with its title doesn't get it twice. */
export const withHeading = (title: string, text: string): string =>
  isHeadedBy(text, title) ? text : `# ${title}\n\n${text}`

export const withoutHeading = (title: string, text: string): string =>
  isHeadedBy(text, title) ? text.slice(text.split("\n", 1)[0]!.length).trimStart() : text
