import type { Charge } from "./charge.ts"

export interface SourceOption {
  value: string
  label: string
  type: string
}

export interface ChatModelOption {
  value: string
  label: string
}

type Row = Record<string, string | number | null | undefined>

const textOf = (value: unknown) => String(value ?? "").trim()
const rowsOf = (value: unknown) => (Array.isArray(value) ? (value as Row[]) : [])

/** Returns the possible sources of charges. */
export const toSourceOptions = (rows: unknown): SourceOption[] =>
  rowsOf(rows)
    .filter(({ sourceValue }) => sourceValue !== "auto")
    .map(({ sourceCode, sourceName, sourceType }) => ({
      value: textOf(sourceCode),
      label: textOf(sourceName),
      type: textOf(sourceType),
    }))

/** Returns the names of the chat models, without disabled ones. */
export function toModelOptions(rows: unknown): ChatModelOption[] {
  const labels = new Map<string, string>()
  for (const { status, dictValue, dictLabel } of rowsOf(rows)) {
    const value = textOf(dictValue)
    if (!value || labels.has(value) || (textOf(status) || "0") !== "0") continue
    labels.set(value, textOf(dictLabel) || value)
  }
  return [...labels].map(([value, label]) => ({ value, label }))
}

/** Returns the name of a charge's source. For a chat, that is its model. */
export function sourceLabel(
  { source, dimensionInfo }: Charge,
  sources: readonly SourceOption[],
  models: readonly ChatModelOption[],
): string {
  const code = textOf(source)
  const option = sources.find(({ value }) => value === code)
  const model = option?.type === "CHAT_MODEL" || code === "8" ? modelIn(dimensionInfo) : ""
  return models.find(({ value }) => value === model)?.label || model || option?.label || code || "-"
}

function modelIn(dimensionInfo: Charge["dimensionInfo"]): string {
  try {
    return textOf(JSON.parse(dimensionInfo || "{}")?.model)
  } catch {
    return ""
  }
}
