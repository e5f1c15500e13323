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

/** The texts of one language, as `locales/<language>.ts` brings them. */
interface Texts {
  files: Record<string, unknown>
  extra: Record<string, object>
}

/** English is there from the beginning, for what another language lacks. These load when they are wanted. */
const translations: Record<Exclude<UiLanguage, "en">, () => Promise<Texts>> = {
  zh: () => import("../locales/zh.ts"),
  ja: () => import("../locales/ja.ts"),
  ru: () => import("../locales/ru.ts"),
}

/** Starts the texts in a language, before the first render. They have come when this ends; English has at once. */
export function startTexts(language: UiLanguage): Promise<void> {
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
    .catch(error => console.error("The texts could not be loaded:", error))
  addTexts("en", english)
  return loadTexts(language)
}

let wanted: UiLanguage | undefined

/** Shows the page in a language as soon as its texts are there. */
export async function changeLanguage(language: UiLanguage): Promise<void> {
  wanted = language
  await loadTexts(language)
  if (wanted === language && i18next.language !== language) await i18next.changeLanguage(language)
}

/** Extensions bring bundles of their own, so that one is there says nothing. */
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
 * Russian has forms of its own for 2 and for 5, where its texts read as for any other number. Its form for 1 is also
 * that for 21, so a text with a "1" in it can't stand there.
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
