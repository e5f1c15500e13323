import { rm } from "node:fs/promises"
import { join } from "node:path"
import { normalizeAccountId } from "../../../../common/channel-types.ts"
import { isFileName } from "../../../core/files/is-file-name.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { readJsonFile, writeJsonFile } from "../../../gateway/config/json-files.ts"
import { getBrantlixHome, getBrantlixStateDir } from "../../../gateway/config/paths.ts"

const ofAllAccounts = [
  "brantlix-weixin",
  join("credentials", "brantlix-weixin"),
  join("agents", "default", "sessions", ".brantlix-weixin-sync"),
]

/**
 * Removes the files that WeChat's plug-in has stored for an account, or for all. They can be in the home folder or in
 * the gateway's state folder.
 */
export async function removeWeChatFiles(accountId?: string): Promise<void> {
  for (const root of new Set([getBrantlixHome(), getBrantlixStateDir()])) {
    if (accountId !== undefined) await removeAccount(join(root, "brantlix-weixin"), spellingsOf(accountId))
    else for (const path of ofAllAccounts) await remove(join(root, path))
  }
}

async function removeAccount(folder: string, ids: string[]): Promise<void> {
  for (const id of ids) await remove(join(folder, "accounts", `${id}.json`))
  const list = join(folder, "accounts.json")
  const stored = await readJsonFile(list)
  if (!Array.isArray(stored)) return
  const rest = stored.filter(id => trimmedText(id) && !ids.includes(id))
  if (!rest.length) await remove(list)
  else if (rest.length < stored.length) await writeJsonFile(list, rest)
}

const remove = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 3 })

/**
 * Returns the forms of an account's id that the plug-in may have used: also WeChat's own, such as "1234@im.bot" for
 * "1234-im-bot".
 */
function spellingsOf(accountId: string): string[] {
  const normal = normalizeAccountId(accountId, "")
  const raw = normal.replace(/-im-(bot|wechat)$/, "@im.$1")
  return [...new Set([normal, raw, accountId.trim()])].filter(isFileName)
}
