import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { ProviderVendor } from "../../../../common/provider-account.ts"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { Badge } from "../../../ui/badge.tsx"
import { storedAccount } from "./stored-account.ts"
import {
  customVendor,
  freeKinds,
  isOtherRegionInUse,
  newSubjectOf,
  type Subject,
  subjectOf,
} from "./subject.ts"

/** The first step of adding an account. If a vendor can't have another account, its button opens the existing one. */
export function VendorList({ onChoose }: { onChoose: (subject: Subject) => void }) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders" })
  const vendors = useProvidersStore(providers => providers.vendors)
  const accounts = useProvidersStore(providers => providers.accounts)

  const choose = async (vendor: ProviderVendor) => {
    const [kind] = freeKinds(vendor, accounts)
    const own = accounts.find(({ vendorId }) => vendorId === vendor.id)
    if (!kind && own) onChoose(subjectOf(await storedAccount(own), vendors))
    else if (isOtherRegionInUse(vendor, accounts)) toast.error(t("toast.minimaxConflict"))
    else if (kind) onChoose(newSubjectOf(vendor, kind))
  }

  return (
    <ul className="grid grid-cols-2 gap-2">
      {[...vendors, customVendor].map(vendor => (
        <li key={vendor.id}>
          <button
            type="button"
            onClick={() => choose(vendor)}
            className="flex min-h-[36px] w-full items-center justify-between gap-2 rounded-lg border border-line px-3 py-1.5 text-left transition-colors hover:border-line-strong hover:bg-hover active:bg-press"
          >
            <span className="min-w-0 wrap-anywhere">
              {vendor === customVendor ? t("custom") : vendor.name}
            </span>
            {!freeKinds(vendor, accounts).length && <Badge>{t("card.configured")}</Badge>}
          </button>
        </li>
      ))}
    </ul>
  )
}
