const rightToLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

export const hasRightToLeft = (text: string) => rightToLeft.test(text)

/** As the browser finds it with dir="auto": by the first letter. Nothing for numbers alone. */
export function directionOf(text: string): "ltr" | "rtl" | undefined {
  const letter = /\p{L}/u.exec(text)?.[0]
  if (letter) return hasRightToLeft(letter) ? "rtl" : "ltr"
}
