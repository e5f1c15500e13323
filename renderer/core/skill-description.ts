import i18next from "i18next"
import english from "../locales/extra/en.json"

type Known = keyof typeof english.skills.descriptions

/**
 * Translates the descriptions of the skills that ship with Tessro. Others are returned unchanged: they are written for
 * the models, in English.
 */
export function skillDescription(description: string): string {
  const known = Object.entries(english.skills.descriptions).find(([, text]) => text === description)?.[0]
  return known ? i18next.t(`skills:descriptions.${known as Known}`) : description
}
