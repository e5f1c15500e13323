/**
 * Finds characters without a shape, such as those that change the writing direction. Leaves line feeds, tabs, and the
 * joiners U+200C and U+200D, which some scripts and emoji need.
 */
const hidden = /[[\p{Cc}\p{Cf}]--[\n\t\u200c\u200d]]/gv

/** Replaces invisible characters with their code, such as "\u{202e}": they can make a command look like another one. */
export const escapeHidden = (text: string): string =>
  text.replace(hidden, character => `\\u{${character.codePointAt(0)!.toString(16)}}`)
