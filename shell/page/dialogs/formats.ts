export function formatDate(time: number, language: string): string {
  return new Date(time).toLocaleString(language, { dateStyle: "medium", timeStyle: "short" })
}

export function formatSize(size: number, language: string): string {
  const units = ["byte", "kilobyte", "megabyte", "gigabyte", "terabyte"]
  const step = Math.min(Math.floor(Math.log10(Math.max(size, 1)) / 3), units.length - 1)
  const amount = size / 1000 ** step
  return amount.toLocaleString(language, {
    style: "unit",
    unit: units[step],
    // The short form of a byte has no plural: "77 byte".
    unitDisplay: step ? "short" : "long",
    maximumFractionDigits: amount < 10 ? 1 : 0,
  })
}
