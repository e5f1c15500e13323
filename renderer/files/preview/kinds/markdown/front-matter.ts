/**
 * Separates the front matter, which is metadata between two lines of "---" at the top of a text. Metadata between two
 * lines of "+++" is dropped.
 */
export function splitFrontMatter(source: string): { frontMatter: string; body: string } {
  const text = source.replace(/^\uFEFF/, "")
  const [, line, inner = "", body = text] =
    /^(---|\+\+\+)\r?\n([\s\S]*?)\r?\n\1(?:\r?\n)?([\s\S]*)$/.exec(text) ?? []
  return { frontMatter: line === "---" ? inner.trim() : "", body }
}
