import { setTimeout as wait } from "node:timers/promises"
import { isObject } from "../config/parse.ts"
import { testControl } from "../config/test-control.ts"
import type { Connection } from "./connection.ts"

export type Params = Record<string, unknown>

/** What a method answers becomes the payload; what it throws, the error that the caller reads. */
export type Method = (params: Params, connection: Connection) => unknown
export type Methods = Record<string, Method>

const methods = new Map<string, Method>()

export function addMethods(added: Methods) {
  for (const [name, method] of Object.entries(added)) methods.set(name, method)
}

export async function callMethod(
  name: string,
  params: unknown = {},
  connection: Connection,
): Promise<unknown> {
  if (!connection.client && name !== "connect") throw new Error("connect first")
  const scripted = testControl().methods?.[name]
  if (scripted?.delayMs) await wait(scripted.delayMs)
  if (scripted?.error) throw new Error(scripted.error)
  if (scripted && "answer" in scripted) return scripted.answer

  const method = methods.get(name)
  if (!method) throw new Error(`unknown method: ${name}`)
  if (!isObject(params)) throw new Error("invalid params: an object is expected")
  return (await method(params, connection)) ?? {}
}

/** A text parameter that has to be there. */
export function textParam(params: Params, field: string): string {
  const value = params[field]
  if (typeof value !== "string" || !value) throw new Error(`invalid params: "${field}" must be a text`)
  return value
}

export function optionalText(params: Params, field: string): string | undefined {
  return params[field] === undefined || params[field] === null ? undefined : textParam(params, field)
}

/** A whole number above 0, or the default when it is absent. */
export function countParam(params: Params, field: string, byDefault: number): number {
  const value = params[field] ?? byDefault
  if (!Number.isSafeInteger(value) || (value as number) < 1) {
    throw new Error(`invalid params: "${field}" must be a whole number above 0`)
  }
  return value as number
}
