import type { DeliveryTarget } from "../../../../common/host/channels.ts"
import { fieldsOf, type JsonObject } from "../../../core/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { readGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { endpoint } from "../endpoints.ts"
import type { TargetRequest } from "../messengers/messenger.ts"
import { getEffectiveChannelAccountConfig } from "./account-config.ts"
import { type AskFeishu, type FeishuCredentials, signInToFeishu } from "./feishu-api.ts"
import { normalizeFeishuTarget } from "./feishu-target.ts"
import { deliveryTarget, matching, mergeDuplicates } from "./target.ts"

/** Lists the recipients in the configuration, then those that the bot can reach according to Feishu. */
export async function findFeishuTargets(request: TargetRequest): Promise<DeliveryTarget[]> {
  const { channelId, accountId, query } = request
  const account = getEffectiveChannelAccountConfig(await readGatewayConfig(), channelId, accountId)
  const appId = trimmedText(account.appId)
  const appSecret = trimmedText(account.appSecret)
  if (!appId || !appSecret) return []

  const ask = await signIn({ appId, appSecret }, trimmedText(account.domain)?.toLowerCase())
  const found = ask ? [await findOwner(ask, appId), await findUsers(ask), await findGroups(ask)] : []
  return mergeDuplicates([...namedIn(account), ...found.flat()].filter(matching(query)))
}

/** Signs in to Feishu. If the configuration doesn't say which service the app belongs to, it may also be Lark's. */
async function signIn(
  credentials: FeishuCredentials,
  domain: string | undefined,
): Promise<AskFeishu | undefined> {
  const ask = await signInToFeishu(endpoint(domain === "lark" ? "lark" : "feishu"), credentials)
  return ask || domain ? ask : signInToFeishu(endpoint("lark"), credentials).catch(() => undefined)
}

function namedIn({ allowFrom, dms, groups }: JsonObject): DeliveryTarget[] {
  const ids = [allowFrom ?? [], Object.keys(fieldsOf(dms)), Object.keys(fieldsOf(groups))].flat()
  return ids.flatMap(id => targetFor(id) ?? [])
}

function targetFor(id: unknown, name?: unknown): DeliveryTarget | undefined {
  const value = normalizeFeishuTarget(id)
  if (!value) return undefined
  return deliveryTarget(value, value.startsWith("chat:") ? "group" : "user", trimmedText(name))
}

const ownedByPerson = 2

async function findOwner(ask: AskFeishu, appId: string): Promise<DeliveryTarget[]> {
  const response = await ask(`application/v6/applications/${encodeURIComponent(appId)}?lang=zh_cn`)
  const data = fieldsOf(response.data)
  const app = fieldsOf(data.app ?? response.app ?? data)
  const owner = fieldsOf(app.owner)
  const ownerId = trimmedText(owner.owner_id)
  const isPerson = (owner.owner_type ?? owner.type) === ownedByPerson
  const id = (isPerson && ownerId) || trimmedText(app.creator_id) || ownerId
  return id ? [deliveryTarget(`user:${id}`, "user", "App Owner")] : []
}

const findUsers = async (ask: AskFeishu): Promise<DeliveryTarget[]> =>
  itemsOf(await ask("contact/v3/users?page_size=100")).flatMap(
    user => targetFor(user.open_id, user.name) ?? [],
  )

const findGroups = async (ask: AskFeishu): Promise<DeliveryTarget[]> =>
  itemsOf(await ask("im/v1/chats?page_size=100")).flatMap(chat => targetFor(chat.chat_id, chat.name) ?? [])

function itemsOf({ data }: JsonObject): JsonObject[] {
  const { items } = fieldsOf(data)
  return Array.isArray(items) ? items.map(fieldsOf) : []
}
