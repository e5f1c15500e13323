import type { TFunction } from "i18next"
import type { GatewayPackageStatus } from "../../../../common/host/brantlix.ts"
import { type Check, failure, success } from "./check.ts"

/** Checks whether the gateway's program is complete. */
export function checkPackage(found: GatewayPackageStatus, t: TFunction<"setup">): Check {
  if (!found.packageExists) return failure(t("runtime.packageMissing", { path: found.dir }))
  if (!found.isBuilt) return failure(t("runtime.packageUnbuilt"))
  if (!found.entryExists) return failure(t("runtime.status.entryMissing", { path: found.entryPath }))
  return success(`${t("runtime.status.packageReady")}${found.version ? ` v${found.version}` : ""}`)
}
