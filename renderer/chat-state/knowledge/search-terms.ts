// Finds out what a prompt searches for in the notes. Both are mostly in Chinese, which has no spaces between words.

const vaultWords = [
  /内置\s*obsidian\s*/gi,
  /obsidian\s*/gi,
  /知识库|知識庫|knowledge\s*base|kb/gi,
  /本地|文件|档案|檔案|资料|資料|笔记|筆記|内容|內容/g,
  /[^\p{L}\p{N}\s_-]+/gu,
]

const fillerWords =
  /从|请|帮我|帮忙|一下|获取|读取|读|查看|查|找|返回|告诉我|的|这个|這個|那个|那個|里面|里|中|是|有|一共|共有|总共|多少|什么|叫|名为/g

const weakTerm = /^(?:啊|呀|吗|嘛|呢|吧|有|有啊|有吗|里面有|里有)$/

const wanted = String.raw`([\p{L}\p{N}_-]{1,40}?)的?(?:内容|文件|资料|笔记|是|$)`
// The first pattern finds 报价单 in `查看报价单的内容`, the second one 会议 in `obsidian知识库里的会议`.
const namedThings = [
  new RegExp(String.raw`(?:获取|读取|读|查看|查|找|返回)\s*${wanted}`, "gu"),
  new RegExp(String.raw`obsidian\s*(?:知识库|知識庫)\s*(?:里面|里|中)?\s*的?\s*${wanted}`, "giu"),
]

const pieceLengths = [8, 6, 4, 3, 2]

const collapseWhitespace = (text: string) => text.replace(/\s+/g, " ").trim()

/** Returns the same key for terms that differ only in case, spaces, punctuation or the extension ".md". */
export const normalizeKnowledgeTerm = (text: string): string =>
  text
    .toLowerCase()
    .replace(/\.md$/, "")
    .replace(/[^\p{L}\p{N}_-]/gu, "")

const knowledgeQueryText = (text: string): string =>
  collapseWhitespace(vaultWords.reduce((rest, word) => rest.replace(word, " "), text))

const cleanKnowledgeQuery = (text: string): string =>
  collapseWhitespace(knowledgeQueryText(text).replace(fillerWords, " "))

export function isWeakKnowledgeTerm(term: string): boolean {
  const key = normalizeKnowledgeTerm(cleanKnowledgeQuery(term))
  return key.length < 2 || weakTerm.test(key)
}

export function extractKnowledgeTerms(text: string): string[] {
  const named = namedThings.flatMap(pattern => Array.from(text.matchAll(pattern), ([, name]) => name!))
  return dedupeKnowledgeTerms(expandKnowledgeTerms([...named, knowledgeQueryText(text)]))
}

/** Returns each term, then its words, then pieces of the Chinese words. */
const expandKnowledgeTerms = (terms: string[]): string[] =>
  terms.flatMap(term => {
    const all = cleanKnowledgeQuery(term)
      .split(" ")
      .filter(word => normalizeKnowledgeTerm(word) !== "")
    const distinct = [...new Set(all)]
    const words =
      all.length > 1 && distinct.length === 1 ? distinct : distinct.filter(word => word.length > 1)
    return [term, ...words, ...distinct.filter(word => /[\u3400-\u9fff]/.test(word)).flatMap(piecesOf)]
  })

const piecesOf = (word: string) =>
  pieceLengths.flatMap(length =>
    Array.from({ length: Math.max(0, word.length - length + 1) }, (_, start) =>
      word.slice(start, start + length),
    ),
  )

export function dedupeKnowledgeTerms(terms: string[]): string[] {
  const byKey = new Map<string, string>()
  for (const term of terms.map(cleanKnowledgeQuery)) {
    const key = normalizeKnowledgeTerm(term)
    if (term && !byKey.has(key)) byKey.set(key, term)
  }
  return [...byKey.values()]
}
