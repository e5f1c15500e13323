import i18next, { type Resource, type ResourceLanguage } from "i18next"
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

const catalogFiles = import.meta.glob<ResourceLanguage[string]>("../locales/{en,zh,ja,ru}/*.json", {
  eager: true,
  import: "default",
})
const extraFiles = import.meta.glob<ResourceLanguage>("../locales/extra/*.json", {
  eager: true,
  import: "default",
})

export const localeCatalogs: Resource = Object.fromEntries(
  supportedLanguages.map(({ code }) => [code, { menu: menuLabels[code] } as ResourceLanguage]),
)
for (const [path, texts] of Object.entries(catalogFiles)) {
  const [language, file] = path.split("/").slice(-2) as [UiLanguage, string]
  localeCatalogs[language]![file.replace(".json", "")] = language === "ru" ? withRussianPlurals(texts) : texts
}

/** Russian has forms of its own for 2 and for 5, where its texts read as for any other number. */
function withRussianPlurals<T>(texts: T): T {
  if (typeof texts !== "object" || texts === null || Array.isArray(texts)) return texts
  const entries = Object.entries(texts).flatMap(([key, value]) => {
    const stem = key.endsWith("_other") ? key.slice(0, -"other".length) : undefined
    const forms = stem ? [`${stem}few`, `${stem}many`, key] : [key]
    return forms.map(form => [form, withRussianPlurals(value)])
  })
  return Object.fromEntries(entries)
}

/** Starts the texts in a language, before the first render. */
export function startTexts(language: UiLanguage): void {
  i18next
    .use(initReactI18next)
    .init({
      resources: localeCatalogs,
      ns: localeNamespaces,
      defaultNS: "common",
      lng: language,
      fallbackLng: "en",
      initAsync: false,
      interpolation: { escapeValue: false },
    })
    .catch(error => console.error("The texts could not be loaded:", error))
  for (const [path, namespaces] of Object.entries(extraFiles)) {
    const code = path.split("/").at(-1)!.replace(".json", "")
    for (const [namespace, texts] of Object.entries(namespaces)) {
      i18next.addResourceBundle(code, namespace, texts, true, false)
    }
  }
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
      cron: typeof cron
      dreams: typeof dreams
      setup: typeof setup
      menu: (typeof menuLabels)["en"]
      business: typeof business
    }
  }
}
