import i18next from "i18next"
import english from "../locales/extra/en.json"

type Known = keyof typeof english.skills.descriptions

/** Skills describe themselves to the models, in English. Those that ship with Tessro do it for its user too. */
export function skillDescription(description: string): string {
  const known = Object.entries(english.skills.descriptions).find(([, text]) => text === description)?.[0]
  return known ? i18next.t(`skills:descriptions.${known as Known}`) : description
}
