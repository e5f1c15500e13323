import { resolveUiLanguage } from "../../common/ui-language.ts"
import { systemLocale } from "../app/languages.ts"

let language: string | undefined

export function setMenuLanguage(newLanguage: string): void {
  language = newLanguage
}

/** Returns the language of the shell's own texts: that of the menu, or of the system if there is no menu yet. */
export const menuLanguage = () => resolveUiLanguage(language ?? systemLocale())
