/** Caches formats by language, since creating one takes as long as rendering a row. */
const formats = new Map<string, Intl.NumberFormat>()

function formatFor(language: string): Intl.NumberFormat {
  const format =
    formats.get(language) ??
    new Intl.NumberFormat(language, { style: "unit", unit: "second", unitDisplay: "short" })
  formats.set(language, format)
  return format
}

/** Formats a duration in whole seconds: "18 sec", "59 秒". */
export function formatSeconds(milliseconds: number, language: string): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000))
  const parts = formatFor(language).formatToParts(seconds)
  return parts
    .map(({ type, value }, index) => {
      const followsNumber = type === "unit" && index > 0 && parts[index - 1]!.type !== "literal"
      return followsNumber ? ` ${value}` : value
    })
    .join("")
}
