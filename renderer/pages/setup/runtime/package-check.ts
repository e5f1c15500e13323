import type { TFunction } from "i18next"
import type { GatewayPackageStatus } from "../../../../common/host/brantlix.ts"
import { type Check, failure, success } from "./check.ts"

/** Whether the gateway's program is whole. */
export function checkPackage(found: GatewayPackageStatus, t: TFunction<"setup">): Check {
  if (!found.packageExists) return failure(`Brantlix package not found at: ${found.dir}`)
  if (!found.isBuilt) return failure("Brantlix package found but dist is missing")
  if (!found.entryExists) return failure(t("runtime.status.entryMissing", { path: found.entryPath }))
  return success(`Brantlix package ready${found.version ? ` v${found.version}` : ""}`)
}
