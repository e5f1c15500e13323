import { localRoot, uncategorized } from "../../../common/knowledge-notes.ts"

/** Converts a folder as the user typed it to a path in the vault. */
export function knowledgeCategoryPath(folder: string): string {
  const path = folder
    .trim()
    .replaceAll("\\", "/")
    .replace(/^\/+|\/+$/g, "")
  const inside = `${path}/`.startsWith(`${localRoot}/`) ? path.slice(localRoot.length + 1) : path
  return `${localRoot}/${inside || uncategorized}`
}

/** Returns the folder for a note, according to its text. */
export const categoryOfText = (text: string): string => knowledgeCategoryPath(topicOf(text) ?? "")

/** Returns the folder for a note, according to its title and text. Also recognises a chat that is saved as a note. */
export function guessKnowledgeCategory(title: string, content: string): string {
  const topic = topicOf(`${title}\n${content}`) ?? (/chat-flow|聊天|对话|對話/.test(title) ? "聊天记录" : "")
  return knowledgeCategoryPath(topic)
}

function topicOf(text: string): string | undefined {
  const company = findCompany(text)
  if (company) return `公司资料/${company}`
  return /项目|方案|project/i.test(text) ? "项目资料" : undefined
}

/** Finds "company", but not in "accompany". */
const companySuffix = /有限责任公司|有限公司|公司|(?<!\bac)company/gi

/** Searches backwards from the suffix: forwards, every word of a long text could start a name. */
function findCompany(text: string): string | undefined {
  for (const { 0: suffix, index } of text.matchAll(companySuffix)) {
    const [name] = /[\p{L}\p{N}_-]{2,40}$/u.exec(text.slice(Math.max(0, index - 40), index)) ?? []
    if (name) return name + suffix
  }
  return undefined
}
