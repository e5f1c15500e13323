import i18next from "i18next"

/** To make one takes longer than all the rest of a card. */
let format: { language: string; write: Intl.DateTimeFormat } | undefined

/** Day and time as the user's language writes them; nothing for what is no time. */
export function formatTime(time: Date): string | undefined {
  if (Number.isNaN(time.getTime())) return undefined
  const { language } = i18next
  if (format?.language !== language) {
    format = {
      language,
      write: new Intl.DateTimeFormat(language, { dateStyle: "medium", timeStyle: "short" }),
    }
  }
  return format.write.format(time)
}
