import { fieldsOf, type JsonObject } from "../../../common/plain-object.ts"
import { trimmedText } from "../../core/text-of.ts"
import { deliveryPatch } from "./delivery.ts"

/** Converts the page's changes into the gateway's form. */
export function buildUpdatePatch(input: unknown): JsonObject {
  const { id: _id, input: _input, message, ...patch } = fieldsOf(input)
  if (typeof patch.schedule === "string") patch.schedule = { kind: "cron", expr: patch.schedule }
  if (typeof message === "string") patch.payload = { kind: "agentTurn", message }
  if ("delivery" in patch) patch.delivery = deliveryPatch(patch.delivery)
  if ("agentId" in patch) patch.agentId = trimmedText(patch.agentId) ?? "main"
  return patch
}
