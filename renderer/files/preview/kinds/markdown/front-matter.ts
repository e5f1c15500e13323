/** Splits off the facts that stand between two lines of "---" at the top of a text. */
export function splitFrontMatter(source: string): { frontMatter: string; body: string } {
  const [, inner, body] = /^---\r?\n([\s\S]*?)\r?\n---(?:\r?\n)?([\s\S]*)$/.exec(source) ?? []
  return inner === undefined ? { frontMatter: "", body: source } : { frontMatter: inner.trim(), body: body! }
}
