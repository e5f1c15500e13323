const units = [
  { name: "KB", digits: 1 },
  { name: "MB", digits: 2 },
  { name: "GB", digits: 2 },
] as const

/** Returns "1.5 KB" for 1536. */
export function formatAttachmentSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  const step = Math.min(Math.floor(Math.log2(bytes) / 10), units.length)
  const { name, digits } = units[step - 1]!
  return `${(bytes / 1024 ** step).toFixed(digits)} ${name}`
}
