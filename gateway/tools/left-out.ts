const comment = String.raw`^\W*?(?:\/\/|\/\*|<!--|--|[#;%[])\W*?`
const dots = String.raw`(?:\.{3}|…)`
const same = `(?:${dots}|unchanged|the same|as before|here)`

/** "// ... existing code ...", in any language, and "# rest of the file unchanged". */
const placeholder = new RegExp(
  `${comment}(?:${[
    // With a comma or a bracket it is code: "[...all].map(", "// ...options,".
    String.raw`${dots}\s*\p{L}[^,()[\]]*`,
    String.raw`(?:the )?rest of(?: [\w'-]+){0,4}?\W+(?:${same}|code|file)\W*`,
    String.raw`(?:remaining|existing|other|previous) (?:code|functions?|methods?|styles|imports|text)\b.{0,20}${same}\W*`,
  ].join("|")})$`,
  "iu",
)

const linesOf = (text: string) => new Set(text.split("\n").map(line => line.trim()))

/** Small models write such a line for what they don't want to repeat, and all of that would be lost. */
export function requireWhole(before: string, after: string) {
  const [old, lines] = [linesOf(before), linesOf(after)]
  const line = lines
    .difference(old)
    .values()
    .find(one => placeholder.test(one))
  // Examples have such lines too. Added to a text, they replace nothing.
  if (line === undefined || old.isSubsetOf(lines)) return
  throw new Error(
    `"${line.slice(0, 200)}" would replace what it seems to leave out. Nothing was changed. Change only the passages ` +
      "that differ, with edit, or write out all of it. If the line itself is meant, word it otherwise.",
  )
}
