const code = /(^ *```.*?^ *```|`[^`\n]+`)/ms
/** Around words, not in `a**b`, `(a)**(b)`, `f(**more)`, a pattern for paths or where the text is about stars. */
const bold = /(?<![\w*)\]}"'])\*\*(?=[^\s/,.)])([^*\n]+?)(?<=[^\s/])\*\*(?![\w*([{])/g

/** Agents are told to write plain text, and many a model marks words as bold all the same. */
export const withoutStars = (text: string) =>
  text
    .split(code)
    .map((part, index) => (index % 2 ? part : part.replace(bold, "$1")))
    .join("")
