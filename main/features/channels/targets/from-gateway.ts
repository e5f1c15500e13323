/*
 * Lists the configured recipients of Discord and Telegram with functions from the gateway's own
 * modules. Each exported search wraps a loader that fits one module to `Directory`. The module is
 * loaded at the start of a search, before the configuration is read, and its peers come before its
 * groups in the result.
 */
import type { DeliveryTarget } from "../../../../common/host/channels.ts"
import { logger } from "../../../core/logger.ts"
import { readGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { loadGatewayModule } from "../../../gateway/config/gateway-modules.ts"
import type { TargetRequest } from "../messengers/messenger.ts"
import { deliveryTarget, mergeDuplicates } from "./target.ts"

interface Entry {
  id: string
  name?: string
  handle?: string
  kind: string
}

type List = (request: {
  cfg: unknown
  accountId: string | null
  query: string | null
  limit: number
}) => Promise<Entry[]>

/** The gateway's functions that list the recipients in a messenger's configuration. */
interface Directory {
  listPeers: List
  listGroups: List
  /** Converts an entry's id into the form that the gateway delivers to. */
  normalize(id: string): string | undefined
}

const findTargets =
  (load: () => Promise<Directory>) =>
  async ({ channelId, accountId, query }: TargetRequest): Promise<DeliveryTarget[]> => {
    // A module that can't be loaded costs a warning and gives an empty list instead of a
    // rejection, so the caller can still show the known chats.
    const directory = await load().catch(error =>
      logger.warn(`The gateway has no list of recipients for ${channelId}:`, error),
    )
    if (!directory) return []
    const cfg = await readGatewayConfig()
    // The gateway's functions take null for a missing account or query. The limit is passed to
    // both calls separately.
    const request = { cfg, accountId: accountId ?? null, query: query ?? null, limit: 100 }
    const entries = await Promise.all([directory.listPeers(request), directory.listGroups(request)])
    // No filter follows, since the query has already gone to the gateway's functions. An id that
    // can't be converted is used as it stands.
    return mergeDuplicates(
      entries
        .flat()
        .map(({ id, name, handle, kind }) =>
          deliveryTarget(directory.normalize(id) || id, kind, name || handle || id),
        ),
    )
  }

export const findDiscordTargets = findTargets(async () => {
  const gateway = await loadGatewayModule("discord")
  return {
    listPeers: gateway.listDiscordDirectoryPeersFromConfig,
    listGroups: gateway.listDiscordDirectoryGroupsFromConfig,
    normalize: gateway.normalizeDiscordMessagingTarget,
  }
})

export const findTelegramTargets = findTargets(async () => {
  const gateway = await loadGatewayModule("telegram-surface")
  return {
    listPeers: gateway.listTelegramDirectoryPeersFromConfig,
    listGroups: gateway.listTelegramDirectoryGroupsFromConfig,
    normalize: gateway.normalizeTelegramMessagingTarget,
  }
})
