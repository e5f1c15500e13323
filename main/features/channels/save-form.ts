import type { JsonObject } from "../../../common/plain-object.ts"
import { updateGatewayConfig } from "../../gateway/config/gateway-config.ts"
import { type AccountToSave, bindAccount } from "./config/bind-account.ts"
import { getChannelFormValues } from "./config/read-account.ts"
import { saveChannelConfig } from "./config/save-channel.ts"

/** Saves a form if it differs from what is stored, and returns whether it does. Binds the agent even if it doesn't. */
export async function saveForm(account: AccountToSave, form: JsonObject): Promise<boolean> {
  const stored = await getChannelFormValues(account.channelType, account.accountId)
  if (!stored || !isSame(stored, textsOf(form))) {
    await saveChannelConfig(account, form)
    return true
  }
  await updateGatewayConfig(config => bindAccount(config, account))
  return false
}

type Texts = Record<string, string | undefined>

function textsOf(form: JsonObject): Texts {
  const isPlain = (value: unknown) => ["string", "number", "boolean"].includes(typeof value)
  const plain = Object.entries(form).filter(([, value]) => isPlain(value))
  return Object.fromEntries(plain.map(([key, value]) => [key, String(value).trim()]))
}

/** Whether both have the same values. A missing field counts as empty. */
function isSame(stored: Texts, typed: Texts): boolean {
  const keys = Object.keys({ ...stored, ...typed })
  return keys.every(key => (stored[key] ?? "") === (typed[key] ?? ""))
}
