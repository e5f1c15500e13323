/** Hebrew, Arabic and related scripts. */
const rightToLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

export const hasRightToLeft = (text: string) => rightToLeft.test(text)

/** Returns the direction of the first letter, as the browser does for `dir="auto"`. Undefined without any letter. */
export function directionOf(text: string): "ltr" | "rtl" | undefined {
  const letter = /\p{L}/u.exec(text)?.[0]
  if (letter) return hasRightToLeft(letter) ? "rtl" : "ltr"
}
