/**
 * Code, or else stars around words: none in `a**b`, `(a)**(b)`, `f(**more)`, a pattern for paths or where the text is
 * about stars.
 */
const codeOrBold =
  /(^ *```.*?^ *```|`[^`\n]+`)|(?<![\w*)\]}"'])\*\*(?=[^\s/,.)])((?:`[^`\n]+`|[^*\n`])+?)(?<=[^\s/])\*\*(?![\w*([{])/gms

/** Agents are told to write plain text, and many a model marks words as bold all the same. */
export const withoutStars = (text: string) =>
  text.replace(codeOrBold, (_, code?: string, words?: string) => code ?? words!)
