import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"

/**
 * Returns the value of a raw event's field if it has the right type. Otherwise returns undefined, so that the field
 * counts as missing.
 */
type Rule<T> = (value: unknown) => T | undefined

export const text: Rule<string> = value => (typeof value === "string" && value.trim() ? value : undefined)

export const number: Rule<number> = value =>
  typeof value === "number" && Number.isFinite(value) ? value : undefined

export const flag: Rule<boolean> = value => (typeof value === "boolean" ? value : undefined)

export const asIs: Rule<unknown> = value => value

/** Unlike `text`, accepts whitespace: in a list, one such element mustn't discard the whole event. */
const isFilled = (item: unknown) => typeof item === "string" && item !== ""

export const textList: Rule<string[]> = value =>
  Array.isArray(value) && value.every(isFilled) ? value : undefined

export const textsAmong: Rule<string[]> = value => (Array.isArray(value) ? value.filter(isFilled) : undefined)

export const evidenceList: Rule<{ kind: string; value: string }[]> = value => {
  if (!Array.isArray(value)) return undefined
  const list = value.map(item => {
    const kind = isPlainObject(item) ? text(item.kind) : undefined
    const content = isPlainObject(item) ? text(item.value) : undefined
    return kind && content ? { kind, value: content } : undefined
  })
  return list.every(item => item !== undefined) ? list : undefined
}

type Rules = Record<string, Rule<unknown>>

/** Returns the fields that fulfil their rules, or undefined if a required one doesn't. */
export function readFields(source: JsonObject, required: Rules, optional: Rules): JsonObject | undefined {
  const fields: JsonObject = {}
  for (const [name, rule] of Object.entries({ ...required, ...optional })) {
    const value = rule(source[name])
    if (value !== undefined) fields[name] = value
    else if (name in required) return undefined
  }
  return fields
}
