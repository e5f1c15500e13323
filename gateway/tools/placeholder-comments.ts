const dots = String.raw`(?:\.{3}|…)`
const comment = String.raw`(?:\/\/|\/\*|<!--|--|[#;%])`
const thing = "(?:code|file|functions?|methods?|class|component|script|styles|imports|text|page|content)"
const rest = `(?:(?:keep|include|all|the|your) )*(?:rest of|(?:existing|remaining|other|previous) ${thing})\\b`

const lineThat = (begins: string, ...says: string[]) =>
  new RegExp(String.raw`^[\s{]*${begins}[^\p{L}\p{N}]*(?:${says.join("|")})[^\p{L}\p{N},(]*$`, "iu")

/**
 * Finds lines that can only stand for omitted text: "// ... existing code ...", "[The rest of the letter stays the
 * same]", "# 其余代码不变".
 */
const clear = lineThat(
  String.raw`[*_]*(?:${comment}|[[(]|${dots}\s)`,
  String.raw`(?<=${dots}[^\p{L}]*)${rest}.*`,
  String.raw`${rest}(?: [\p{L}']+){0,5}(?:\s*${dots}| unchanged| same| as (?:is|before)| here)`,
  `(?:the )?rest of(?: (?:the|your|this))? ${thing}`,
  "(?:其[他余]|剩余|现有).*不变",
  "残り.*(?:変更なし|同じ|そのまま)",
  "остальн.*без изменений",
)

/**
 * Finds lines that may stand for omitted text: "# ...", "// ... otras funciones", "<!-- unchanged -->". Examples and
 * real comments have such lines, too.
 */
const vague = lineThat(
  comment,
  // A line with a comma or a bracket is code: "// ...options,".
  String.raw`(?<=${dots}[^\p{L}]*)[^,()[\]]*`,
  `(?:your )?(?:existing|previous) ${thing}|unchanged|same as before`,
)

/** Characters. No placeholder is longer, and the search would take long in lines of any length. */
const maxPlaceholderLength = 200

const linesOf = (text: string) => new Set(text.split("\n").map(line => line.trim()))

/**
 * Throws if `after` has a placeholder for text that it omits. Small models write one for what they don't want to
 * repeat, and all of that would be lost.
 */
export function rejectPlaceholders(before: string, after: string) {
  const [old, lines] = [linesOf(before), linesOf(after)]
  // All old lines are still there, so nothing is lost.
  if (old.isSubsetOf(lines)) return
  const isShorter = after.length < before.length
  const line = lines
    .difference(old)
    .values()
    .find(one => one.length <= maxPlaceholderLength && (clear.test(one) || (isShorter && vague.test(one))))
  if (line === undefined) return
  throw new Error(
    `"${line}" would replace what it seems to leave out. Change only the passages ` +
      "that differ, with edit, or write out all of it. If the line itself is meant, word it otherwise.",
  )
}
