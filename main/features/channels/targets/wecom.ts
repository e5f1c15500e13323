/*
 * Lists WeCom chats from the keys of the gateway's JSON files, whose names contain the account.
 * Without an account in the request, the files of all accounts are read and their chats merged.
 */
import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import type { DeliveryTarget } from "../../../../common/host/channels.ts"
import { parseJsonObject } from "../../../core/parse-json.ts"
import { getBrantlixHome } from "../../../gateway/config/paths.ts"
import type { TargetRequest } from "../messengers/messenger.ts"
import { deliveryTarget, matching, mergeDuplicates } from "./target.ts"

/** Lists the chats in which the bot was spoken to. The gateway stores them, in one file for each account. */
export async function findWecomTargets({ accountId, query }: TargetRequest): Promise<DeliveryTarget[]> {
  const folder = join(getBrantlixHome(), "wecom")
  const files = (await readdir(folder).catch(() => [])).filter(name => {
    // "reqid-map-work.json" belongs to the account "work".
    const account = /^reqid-map-(.+)\.json$/.exec(name)?.[1]
    return account && (!accountId || account === accountId)
  })
  // A file that can't be read counts as empty, so the chats in the others are still listed.
  const maps = await Promise.all(files.map(name => readFile(join(folder, name), "utf8").catch(() => "")))
  const chats = maps.flatMap(text => Object.keys(parseJsonObject(text) ?? {})).filter(id => id.trim())
  // The files give no names, so all chats share one, and a search for "wecom" finds them all.
  const targets = chats.map(id => deliveryTarget(`wecom:${id}`, "channel", "WeCom chat"))
  return mergeDuplicates(targets.filter(matching(query)))
}
