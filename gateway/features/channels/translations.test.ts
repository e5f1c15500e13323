import { expect, test, vi } from "vitest"
import { translations } from "./translations.ts"

const stopped = {
  en: "I was stopped here.",
  zh: "已在此处停止。",
  ja: "ここで停止しました。",
  ru: "Здесь меня остановили.",
}

test.each<[text: string | undefined, language: string | undefined, machine: string, keyof typeof stopped]>([
  ["好了吗？", "en", "en-US", "zh"],
  ["完了", undefined, "ja-JP", "ja"],
  ["まだですか", undefined, "zh-CN", "ja"],
  ["Готово?", undefined, "en-US", "ru"],
  ["Готово?", "uk", "ru-RU", "en"],
  ["Вже готово? Я чекаю і чекаю", undefined, "ru-RU", "en"],
  ["Ist es fertig?", undefined, "zh-CN", "en"],
  // Every chat with a Telegram bot begins with "/start".
  ["/start", "ru", "en-US", "ru"],
  ["/start", "de", "zh-CN", "en"],
  ["ok", undefined, "zh-CN", "zh"],
  [undefined, undefined, "ja-JP", "ja"],
])(
  "the reply to %s, with the messenger in %s and the machine in %s, is in %s",
  (text, language, locale, expected) => {
    vi.spyOn(Intl, "DateTimeFormat").mockReturnValue({ resolvedOptions: () => ({ locale }) } as never)
    const message = { id: "1", sender: { id: "42", language }, to: "42", text }
    expect(translations(message).wasStopped).toBe(stopped[expected])
  },
)
