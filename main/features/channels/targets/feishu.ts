/*
 * Looks up Feishu and Lark recipients by signing in with the account's app credentials and asking
 * for the app's owner, its users and its group chats. The account's effective settings supply the
 * credentials, the domain and the ids that the configuration names. Those ids come first in the
 * result, so merging keeps their position and adds the names that Feishu knows.
 */
import type { DeliveryTarget } from "../../../../common/host/channels.ts"
import { fieldsOf, type JsonObject } from "../../../../common/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { readGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { endpoint } from "../endpoints.ts"
import type { TargetRequest } from "../messengers/messenger.ts"
import { getEffectiveChannelAccountConfig } from "./account-config.ts"
import { type FeishuCredentials, type RequestFeishu, signInToFeishu } from "./feishu-api.ts"
import { normalizeFeishuTarget } from "./feishu-target.ts"
import { deliveryTarget, matching, mergeDuplicates } from "./target.ts"

/** Lists the recipients in the configuration, then those that the bot can reach according to Feishu. */
export async function findFeishuTargets(request: TargetRequest): Promise<DeliveryTarget[]> {
  const { channelId, accountId, query } = request
  const account = getEffectiveChannelAccountConfig(await readGatewayConfig(), channelId, accountId)
  const appId = trimmedText(account.appId)
  const appSecret = trimmedText(account.appSecret)
  if (!appId || !appSecret) return []

  const callApi = await signIn({ appId, appSecret }, trimmedText(account.domain)?.toLowerCase())
  // Without a sign-in, the configured recipients are still listed. The three requests run in turn,
  // and one that fails only leaves its own part empty.
  const found = callApi
    ? [await findOwner(callApi, appId), await findUsers(callApi), await findGroups(callApi)]
    : []
  // The filter runs before the merge. For the query "fam", a configured id without a name drops
  // out, but the same id from Feishu stays if its name is "Family".
  return mergeDuplicates([...namedIn(account), ...found.flat()].filter(matching(query)))
}

/** Signs in to Feishu. If the configuration doesn't say which service the app belongs to, it may also be Lark's. */
async function signIn(
  credentials: FeishuCredentials,
  domain: string | undefined,
): Promise<RequestFeishu | undefined> {
  const callApi = await signInToFeishu(endpoint(domain === "lark" ? "lark" : "feishu"), credentials)
  // A configured domain is final. Without one, rejected credentials are tried at Lark, where even
  // a network failure only means that there is no sign-in. A network failure in the first attempt
  // rejects the whole search.
  return callApi || domain ? callApi : signInToFeishu(endpoint("lark"), credentials).catch(() => undefined)
}

function namedIn({ allowFrom, dms, groups }: JsonObject): DeliveryTarget[] {
  // `allowFrom` may be a list or a single value, as `flat` accepts both. The other two are keyed
  // by id.
  const ids = [allowFrom ?? [], Object.keys(fieldsOf(dms)), Object.keys(fieldsOf(groups))].flat()
  return ids.flatMap(id => targetFor(id) ?? [])
}

function targetFor(id: unknown, name?: unknown): DeliveryTarget | undefined {
  const value = normalizeFeishuTarget(id)
  if (!value) return undefined
  return deliveryTarget(value, value.startsWith("chat:") ? "group" : "user", trimmedText(name))
}

const ownedByPerson = 2

async function findOwner(callApi: RequestFeishu, appId: string): Promise<DeliveryTarget[]> {
  const response = await callApi(`application/v6/applications/${encodeURIComponent(appId)}?lang=zh_cn`)
  const data = fieldsOf(response.data)
  const app = fieldsOf(data.app ?? response.app ?? data)
  const owner = fieldsOf(app.owner)
  const ownerId = trimmedText(owner.owner_id)
  const isPerson = (owner.owner_type ?? owner.type) === ownedByPerson
  // An owner who is a person wins, then the creator, then an owner of another type.
  const id = (isPerson && ownerId) || trimmedText(app.creator_id) || ownerId
  return id ? [deliveryTarget(`user:${id}`, "user", "App Owner")] : []
}

const findUsers = async (callApi: RequestFeishu): Promise<DeliveryTarget[]> =>
  itemsOf(await callApi("contact/v3/users?page_size=100")).flatMap(
    user => targetFor(user.open_id, user.name) ?? [],
  )

const findGroups = async (callApi: RequestFeishu): Promise<DeliveryTarget[]> =>
  itemsOf(await callApi("im/v1/chats?page_size=100")).flatMap(
    chat => targetFor(chat.chat_id, chat.name) ?? [],
  )

function itemsOf({ data }: JsonObject): JsonObject[] {
  const { items } = fieldsOf(data)
  // A failed request arrives here as {}, which gives an empty list.
  return Array.isArray(items) ? items.map(fieldsOf) : []
}
