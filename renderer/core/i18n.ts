import i18next from "i18next"
import { initReactI18next } from "react-i18next"
import type { UiLanguage } from "../../common/app-settings.ts"
import { menuLabels } from "../../common/menu-labels.ts"
import type agents from "../locales/en/agents.json"
import type business from "../locales/en/business.json"
import type channels from "../locales/en/channels.json"
import type chat from "../locales/en/chat.json"
import type common from "../locales/en/common.json"
import type cron from "../locales/en/cron.json"
import type dashboard from "../locales/en/dashboard.json"
import type dreams from "../locales/en/dreams.json"
import type knowledge from "../locales/en/knowledge.json"
import type settings from "../locales/en/settings.json"
import type setup from "../locales/en/setup.json"
import type skills from "../locales/en/skills.json"
import * as english from "../locales/en.ts"
import type extra from "../locales/extra/en.json"

export const localeNamespaces = [
  "common",
  "settings",
  "dashboard",
  "chat",
  "channels",
  "agents",
  "skills",
  "knowledge",
  "cron",
  "dreams",
  "setup",
  "menu",
  "business",
] as const

export const supportedLanguages: { code: UiLanguage; label: string }[] = [
  { code: "en", label: "English" },
  { code: "zh", label: "中文" },
  { code: "ja", label: "日本語" },
  { code: "ru", label: "Русский" },
]

/** The texts of one language, as `locales/<language>.ts` exports them. */
interface Texts {
  files: Record<string, unknown>
  extra: Record<string, object>
}

/** Loaded on first use. English is always loaded, as the fallback for texts that another language lacks. */
const translations: Record<Exclude<UiLanguage, "en">, () => Promise<Texts>> = {
  zh: () => import("../locales/zh.ts"),
  ja: () => import("../locales/ja.ts"),
  ru: () => import("../locales/ru.ts"),
}

/** Initialises the translations, before the first render. English is available immediately, others on resolution. */
export function initTranslations(language: UiLanguage): Promise<void> {
  i18next
    .use(initReactI18next)
    .init({
      resources: Object.fromEntries(supportedLanguages.map(({ code }) => [code, { menu: menuLabels[code] }])),
      ns: localeNamespaces,
      defaultNS: "common",
      lng: language,
      fallbackLng: "en",
      initAsync: false,
      interpolation: { escapeValue: false },
    })
    .catch(error => console.error("The translations could not be loaded:", error))
  addTexts("en", english)
  return loadTexts(language)
}

let requestedLanguage: UiLanguage | undefined

/** Switches the page to a language once its texts have loaded, unless another one was chosen in the meantime. */
export async function changeLanguage(language: UiLanguage): Promise<void> {
  requestedLanguage = language
  await loadTexts(language)
  if (requestedLanguage === language && i18next.language !== language) await i18next.changeLanguage(language)
}

/** Languages whose own texts have loaded. i18next can't tell, since extensions add bundles to it as well. */
const loaded = new Set<UiLanguage>()

async function loadTexts(language: UiLanguage): Promise<void> {
  if (language === "en" || loaded.has(language)) return
  addTexts(language, await translations[language]())
  loaded.add(language)
}

function addTexts(language: UiLanguage, { files, extra }: Texts): void {
  const add = (namespace: string, texts: unknown) =>
    i18next.addResourceBundle(language, namespace, texts, true, false)
  for (const [path, texts] of Object.entries(files)) {
    const namespace = path.split("/").at(-1)!.replace(".json", "")
    add(namespace, language === "ru" ? withRussianPlurals(texts) : texts)
  }
  for (const [namespace, texts] of Object.entries(extra)) add(namespace, texts)
}

/**
 * Adds the plural forms that i18next looks up for Russian: "few" (as for 2) and "many" (as for 5), for which the texts
 * use the same words as for "other". The form "one" also applies to 21, so a text for it that contains "1" is replaced
 * by that for "other", too.
 */
function withRussianPlurals(texts: unknown): unknown {
  if (typeof texts !== "object" || texts === null || Array.isArray(texts)) return texts
  const saysOne = (key: string) => String((texts as Record<string, unknown>)[key]).includes("1")
  const entries = Object.entries(texts).flatMap(([key, value]) => {
    const stem = key.endsWith("_other") ? key.slice(0, -"other".length) : undefined
    const forms = stem ? [`${stem}few`, `${stem}many`, key] : [key]
    if (stem && saysOne(`${stem}one`)) forms.push(`${stem}one`)
    return forms.map(form => [form, withRussianPlurals(value)])
  })
  return Object.fromEntries(entries)
}

declare module "i18next" {
  interface CustomTypeOptions {
    defaultNS: "common"
    resources: {
      common: typeof common & typeof extra.common
      settings: typeof settings & typeof extra.settings
      dashboard: typeof dashboard & typeof extra.dashboard
      chat: typeof chat & typeof extra.chat
      channels: typeof channels & typeof extra.channels
      agents: typeof agents
      skills: typeof skills & typeof extra.skills
      knowledge: typeof knowledge & typeof extra.knowledge
      cron: typeof cron & typeof extra.cron
      dreams: typeof dreams
      setup: typeof setup & typeof extra.setup
      menu: (typeof menuLabels)["en"]
      business: typeof business
    }
  }
}
