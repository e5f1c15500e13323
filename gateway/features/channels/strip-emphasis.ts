/**
 * Finds code, which stays as it is, or else bold text such as `**Note:**`. Leaves the stars in `a**b`, `(a)**(b)`,
 * `f(**more)`, in patterns for paths, and in texts about stars. A single backtick is no code.
 */
const codeOrBold =
  /(^ *```.*?^ *```|`[^`\n]+`)|(?<![\w*)\]}"'])\*\*(?=[^\s/,.)])((?:`[^`\n]+`|`(?![^`\n]+`)|[^*\n`])+?)(?<=[^\s/])\*\*(?![\w*([{])/gms

/** Removes the stars around bold text. Agents are told to write plain text, but many models still use bold. */
export const stripEmphasis = (text: string) =>
  text.replace(codeOrBold, (_, code?: string, words?: string) => code ?? words!)
