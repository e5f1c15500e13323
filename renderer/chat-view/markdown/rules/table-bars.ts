/**
 * Replaces the bars of a formula in a table: Markdown would take them for the ends of cells. Those of a formula are in
 * pairs or in brackets, as in "|x|" and "P(A|B)", or there is a command, as in "|\psi\rangle". The first dollar follows
 * a space or bar, unlike that of "|5$|a|6$|".
 */
export const protectBars = (text: string) =>
  text.replace(/^ *\|.*(?:\$|\\\().*$/gm, row =>
    row.replace(
      /(?<=[\s|])\$(?![\s$])[^$\uffff]+(?<![\s\\])\$(?![\w$])|\\\((?:[^\\\uffff]|\\[^()\uffff])+\\\)/g,
      formula =>
        /\|[^|\s][^|]*\||\([^|()]*\||\{[^|{}]*\||\\[a-z]/i.test(formula)
          ? formula.replace(/(?<!\\)\|/g, "\\vert{}")
          : formula,
    ),
  )
