import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"

export interface RequestFrame {
  type: "req"
  id: string
  method: string
  params?: unknown
}

export interface ResponseFrame {
  type: "res"
  id: string
  ok?: boolean
  payload?: unknown
  error?: unknown
}

export interface EventFrame {
  type: "event"
  event: string
  payload?: unknown
}

/** Gateways older than the shipped one respond without a `type`. Such frames are only received, never sent. */
export interface LegacyResponse {
  id: unknown
  result?: unknown
  error?: unknown
}

export interface LegacyNotification {
  method: string
  params?: unknown
}

export const isResponse = (frame: JsonObject): frame is JsonObject & ResponseFrame =>
  frame.type === "res" && typeof frame.id === "string"

export const isEvent = (frame: JsonObject): frame is JsonObject & EventFrame =>
  frame.type === "event" && typeof frame.event === "string"

export const isLegacyResponse = (frame: JsonObject): frame is JsonObject & LegacyResponse =>
  frame.type === undefined && frame.id !== undefined && ("result" in frame || "error" in frame)

export const isLegacyNotification = (frame: JsonObject): frame is JsonObject & LegacyNotification =>
  frame.type === undefined && typeof frame.method === "string" && frame.id === undefined

/** Whether a frame is the challenge that a gateway sends on every new connection. */
export const isChallenge = (frame: unknown): frame is EventFrame =>
  isPlainObject(frame) && isEvent(frame) && frame.event === "connect.challenge"
