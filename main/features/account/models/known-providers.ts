/*
 * Gathers the provider keys that count as existing into one set. Healing treats a key outside it
 * as deleted, so a source missing here would cost chats and agents their chosen model.
 */
import { runtimeProviderKey } from "../../../../common/model-refs.ts"
import { fieldsOf } from "../../../../common/plain-object.ts"
import { platformProviderKey } from "../../../../common/platform-account.ts"
import { listAgentFolders } from "../../../gateway/config/agent-folders.ts"
import { readJsonObject } from "../../../gateway/config/json-files.ts"
import { getBrantlixConfigPath } from "../../../gateway/config/paths.ts"
import { listProviderAccountRecords } from "../../../providers/accounts/account-records.ts"
import { agentFilePath, listAgentModels } from "../../../providers/gateway-files/agent-files.ts"
import { providerEntries } from "../../../providers/gateway-files/provider-entry.ts"

/**
 * Returns the keys of all providers in the application's accounts and the gateway's files. Throws if one of the files
 * is corrupt.
 */
export async function listKnownProviderKeys(): Promise<ReadonlySet<string>> {
  const config = await readJsonObject(getBrantlixConfigPath())
  // An agent may be only in the config or only have a folder, so both are asked; the set drops ids
  // found twice.
  const agents = new Set([...listAgentModels(config).map(({ id }) => id), ...(await listAgentFolders())])
  // One corrupt file rejects the whole call. Skipping it would make its providers look deleted.
  const registries = await Promise.all(
    [...agents].map(id => readJsonObject(agentFilePath(id, "models.json"))),
  )
  // The platform's key is included even while no account is stored for it.
  return new Set([
    platformProviderKey,
    ...listProviderAccountRecords().map(runtimeProviderKey),
    ...Object.keys(providerEntries(config)),
    ...registries.flatMap(({ providers }) => Object.keys(fieldsOf(providers))),
  ])
}
