import { join } from "node:path"
import { normalizeAccountId } from "../../../../../common/channel-types.ts"
import { fieldsOf } from "../../../../../common/plain-object.ts"
import { readJsonFile } from "../../../../gateway/config/json-files.ts"
import { valueAt } from "../../../../gateway/config/object-path.ts"
import { getBrantlixHome } from "../../../../gateway/config/paths.ts"

/**
 * Returns the tag that routes the requests of some users to a separate server, or "" if there is none. It is set by
 * hand, for one account or for all, in the file that `BRANTLIX_CONFIG` names, or else in the one in the home folder.
 * `BRANTLIX_CONFIG_PATH` and `BRANTLIX_STATE_DIR`, which move the gateway's configuration, don't count here.
 */
export async function readWechatRouteTag(accountId?: string): Promise<string> {
  const path = process.env.BRANTLIX_CONFIG?.trim() || join(getBrantlixHome(), "brantlix.json")
  const channel = fieldsOf(valueAt(fieldsOf(await readJsonFile(path)), "channels.brantlix-weixin"))
  const account = accountId && fieldsOf(fieldsOf(channel.accounts)[normalizeAccountId(accountId)])
  return (account && tagIn(account.routeTag)) || tagIn(channel.routeTag)
}

const tagIn = (value: unknown) =>
  typeof value === "string" || typeof value === "number" ? String(value).trim() : ""
