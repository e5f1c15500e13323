import i18next from "i18next"
import english from "../locales/extra/en.json"

type DescriptionKey = keyof typeof english.skills.descriptions

/**
 * Translates the descriptions of the skills that ship with Tessro. Others are returned unchanged: they are written for
 * the models, in English.
 */
export function translateSkillDescription(description: string): string {
  const key = Object.entries(english.skills.descriptions).find(([, text]) => text === description)?.[0]
  return key ? i18next.t(`skills:descriptions.${key as DescriptionKey}`) : description
}
