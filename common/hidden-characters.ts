/** Marks that turn the direction of writing around, and others without a form of their own. Some scripts need two. */
const hidden = /[[\p{Cc}\p{Cf}]--[\n\t\u200c\u200d]]/gv

/** The text with hidden characters written out: they can make a command look like another one. */
export const showHidden = (text: string): string =>
  text.replace(hidden, character => `\\u{${character.codePointAt(0)!.toString(16)}}`)
