import { isPlainObject, type JsonObject } from "../../common/plain-object.ts"

/**
 * Reads the payloads of one module's requests. Some callers send an array of values, others an object or only an id.
 */
export function payloadReader(module: "provider" | "providers") {
  const invalid = (action: string) => new Error(`Invalid ${module}.${action} payload`)
  return {
    id(payload: unknown, action: string): string {
      const { providerId, accountId } = isPlainObject(payload) ? payload : {}
      const id = Array.isArray(payload)
        ? payload[0]
        : isPlainObject(payload)
          ? (accountId ?? providerId)
          : payload
      if (typeof id !== "string" || !id.trim()) throw invalid(action)
      return id.trim()
    },

    /** The values of an array get these names in turn. */
    fields(payload: unknown, action: string, ...names: string[]): JsonObject {
      if (Array.isArray(payload))
        return Object.fromEntries(names.map((name, index) => [name, payload[index]]))
      if (!isPlainObject(payload)) throw invalid(action)
      return payload
    },

    object<T extends object>(value: unknown, action: string): T {
      if (!isPlainObject(value)) throw invalid(action)
      return value as T
    },

    text(value: unknown, action: string): string {
      if (typeof value !== "string") throw invalid(action)
      return value
    },

    optionalText(value: unknown, action: string): string | undefined {
      if (value !== undefined && value !== null && typeof value !== "string") throw invalid(action)
      return value ?? undefined
    },
  }
}
