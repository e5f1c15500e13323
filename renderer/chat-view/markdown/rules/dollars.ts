/**
 * What is a formula in any context: it begins with a LaTeX command, or has one and a space at both ends. Examples are
 * "3$\times$4" and "step 1 $ x = \frac{1}{2} $".
 */
const surelyFormula = /^\$(?:\\[a-z].*\S|\s(?=.*\\[a-z]).*\s)\$$/is

/**
 * Finds "$$), pizza ($$" and "$$ • T +1, pizza: $$", since no formula begins or ends like that. Also finds "$$ for
 * sushi, $$", "\[optional\]" and "\[ \]", without LaTeX between the marks, the numbers of sources, issues and versions,
 * "\[2, 3\]", "\[#12\]" and "\[1.0.2\]", and "$$name is the value of $name, and $$" in a text about PHP.
 */
const notDisplayFormula =
  /^(?:\$\$\s?[),;:•·–—]|\\\[[#\d](?:[\d, –-]|\.\d+\.)*\\\]$|\$\$[^{]*[^{\\$]\$[^$]|.*(?:\(|(?:[:–—]|\*\*|\s-)\s)\$\$$|(?:\$\$\s|\\\[)(?!.*[\\^_={}+<>].*..$)(?:\s*..$|.*\p{L}{3}))/su

/**
 * Finds two dollars that aren't those of a formula, by what is between them, the two characters before them and the one
 * after them. The dollars of a formula touch it, or both have a space.
 */
const notFormula = [
  // "$5 and $6", "${a}${b}"
  /\$[\d{]$/,
  // "R$ 50", "US$20"
  /^[^$]?[A-Z]\$\s?\d/,
  // The second dollar belongs to what follows: "$HOME and $PATH", "$HOME/$NAME", "$PATH:$HOME", "«$A» and «$B»",
  // "f($a,$b)", "%1$s of %2$s".
  /^[^$]*\$\S.*(?:[\s„«({/]|(?<!\^)[:=.,+*>](?=\$[a-z_])|(?<!\w)["“]|%\d+)\$.?$/is,
  // The first dollar belongs to what precedes it: "2 M$ ou 3 M$", "Preis in $: 5, in US-$: 6".
  /^[^$]*\$[,;:)]?\s.*\S\$.?$/s,
  // Both dollars have a space, and there are words or amounts between them: "3 Mio. $ bis 5 Mio. $", "$ 5 y $ 6". The
  // formulas "$ x + 1 $" and "$ ABC $" don't match.
  /^[^$]*\$\s(?!.*[\\^_=]).*(?:(?![A-Z]{3})\p{L}{3}|\d\s\S+\s\$)/su,
  // "5 $ à 10 $", "5$, 6$", "5$US et 6$US"
  /^[^$]?\d[^\S\n]?\$(?:US|CA)?[\s,;:)]/,
  // "5$-10$", "5$/mes, 50$/año", "50k$/an, 60k$/an", "10万$、20万$"
  /^[^$]?\d[kM万亿億만]?\$[^\w\\^(|].*\d[kM万亿億만]?\$.?$/s,
]

/**
 * Whether a formula fills its lines, as "$$ sin x $$" and "\[ ABC \]" can, with spaces or line breaks inside its marks.
 */
const fillsLines = (text: string, start: number, end: number) =>
  /^..\s.*\S.*\s..$/s.test(text.slice(start, end)) &&
  /^[ \t>]*$/.test(text.slice(text.lastIndexOf("\n", start - 1) + 1, start)) &&
  /^[.,;:]?[ \t\r]*(?:\n|$)/.test(text.slice(end))

/** Whether something between the marks of a formula isn't one, but contains prices, variables or words. */
export function isPlainText(text: string, start: number, end: number): boolean {
  const found = text.slice(start, end)
  if (!/^\$(?!\$)/.test(found)) return notDisplayFormula.test(found) && !fillsLines(text, start, end)
  const [before] = /[^$]{0,2}$/.exec(text.slice(Math.max(0, start - 2), start))!
  const around = before + text.slice(start, end + 1)
  return !surelyFormula.test(found) && notFormula.some(pattern => pattern.test(around))
}
