import { resolveUiLanguage } from "../../common/ui-language.ts"
import { systemLocale } from "../app/languages.ts"

let language: string | undefined

export function setMenuLanguage(menuLanguage: string): void {
  language = menuLanguage
}

/** What the shell itself says follows the menu; before there is one, the system. */
export const menuLanguage = () => resolveUiLanguage(language ?? systemLocale())
