import { isObject } from "../config/parse-json.ts"
import type { Connection } from "./connection.ts"

export type Params = Record<string, unknown>

/** The result is sent to the caller as the payload, and an exception as the error. */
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

/** Wraps every call that clients make (a middleware), for tests that delay or replace responses. */
export function wrapCalls(wrap: (next: Call) => Call) {
  call = wrap(call)
}

/** Returns a required text parameter. */
export function textParam(params: Params, field: string): string {
  const value = params[field]
  if (typeof value !== "string" || !value) throw new Error(`invalid params: "${field}" must be a text`)
  return value
}

export function optionalText(params: Params, field: string): string | undefined {
  return params[field] === undefined || params[field] === null ? undefined : textParam(params, field)
}

/** Returns a parameter that must be a whole number above 0, or the default if it is missing. */
export function countParam(params: Params, field: string, byDefault: number): number {
  const value = params[field] ?? byDefault
  if (!Number.isSafeInteger(value) || (value as number) < 1) {
    throw new Error(`invalid params: "${field}" must be a whole number above 0`)
  }
  return value as number
}
