/**
 * Finds characters without a shape, such as those that change the writing direction. Leaves line feeds, tabs, and the
 * joiners U+200C and U+200D, which some scripts and emoji need. Also finds what looks like a space before "#": in
 * `ls # b; rm a`, the shell takes the rest for a comment only after a real space.
 */
const hidden =
  /[[\p{Cc}\p{Cf}]--[\n\t\u200c\u200d]]|[[\p{Z}\p{Default_Ignorable_Code_Point}\u2800]--[ ]](?=#)/gv

/** Replaces invisible characters with their code, such as "\u{202e}": they can make a command look like another one. */
export const escapeHidden = (text: string): string =>
  text.replace(hidden, character => `\\u{${character.codePointAt(0)!.toString(16)}}`)
