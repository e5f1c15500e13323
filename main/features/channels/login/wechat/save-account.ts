import { join } from "node:path"
import { normalizeAccountId } from "../../../../../common/channel-types.ts"
import { trimmedText } from "../../../../core/text-of.ts"
import { readJsonFile, writeJsonFile } from "../../../../gateway/config/json-files.ts"
import { getBrantlixHome } from "../../../../gateway/config/paths.ts"

export interface WechatBot {
  /** The id as the service writes it, such as "1234@im.bot". */
  id: string
  token: string
  baseUrl: string
  userId: string
}

/** Stores a bot where the gateway's plug-in looks for it. Returns the id of its account there. */
export async function saveWechatAccount({ id, token, baseUrl, userId }: WechatBot): Promise<string> {
  const accountId = normalizeAccountId(id)
  const folder = join(getBrantlixHome(), "brantlix-weixin")
  await writeJsonFile(join(folder, "accounts", `${accountId}.json`), {
    token: token.trim(),
    savedAt: new Date().toISOString(),
    baseUrl: trimmedText(baseUrl),
    userId: trimmedText(userId),
  })

  const list = join(folder, "accounts.json")
  const stored = await readJsonFile(list)
  const ids = Array.isArray(stored) ? stored.filter(trimmedText) : []
  if (!ids.includes(accountId)) await writeJsonFile(list, [...ids, accountId])
  return accountId
}
