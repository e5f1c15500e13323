import { isObject } from "../config/parse.ts"
import type { Connection } from "./connection.ts"

export type Params = Record<string, unknown>

/** What a method answers becomes the payload; what it throws, the error that the caller reads. */
export type Method = (params: Params, connection: Connection) => unknown
export type Methods = Record<string, Method>

const methods = new Map<string, Method>()

export function addMethods(added: Methods) {
  for (const [name, method] of Object.entries(added)) methods.set(name, method)
}

type Call = (name: string, params: unknown, connection: Connection) => Promise<unknown>

let call: Call = async (name, params = {}, connection) => {
  if (!connection.client && name !== "connect") throw new Error("connect first")
  const method = methods.get(name)
  if (!method) throw new Error(`unknown method: ${name}`)
  if (!isObject(params)) throw new Error("invalid params: an object is expected")
  return (await method(params, connection)) ?? {}
}

export const callMethod: Call = (name, params, connection) => call(name, params, connection)

/** Puts something around each call that a client makes. */
export function wrapCalls(wrap: (next: Call) => Call) {
  call = wrap(call)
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
