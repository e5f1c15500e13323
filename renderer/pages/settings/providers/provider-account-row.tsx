import { Pencil, Trash2 } from "lucide-react"
import { useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { runtimeProviderKey, withoutProviderKey } from "../../../../common/model-refs.ts"
import type { ProviderAccount, ProviderAuthMode } from "../../../../common/provider-account.ts"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { Badge } from "../../../ui/badge.tsx"
import { Button } from "../../../ui/button.tsx"
import { IconButton } from "../../../ui/icon-button.tsx"
import { makeDefault } from "./save-account.ts"
import { vendorOf } from "./subject.ts"

const authModes = {
  api_key: "apiKey",
  oauth_device: "oauthDevice",
  oauth_browser: "oauthBrowser",
  local: "local",
} as const satisfies Record<ProviderAuthMode, string>

interface ProviderAccountRowProps {
  account: ProviderAccount
  onEdit: () => void
  onDelete: () => void
}

export function ProviderAccountRow({ account, onEdit, onDelete }: ProviderAccountRowProps) {
  const { t } = useTranslation(["settings", "common"])
  const vendors = useProvidersStore(providers => providers.vendors)
  const accounts = useProvidersStore(providers => providers.accounts)
  const { id, label, vendorId, authMode = "api_key", model } = account

  const fallbacks = accounts.filter(other => account.fallbackAccountIds?.includes(other.id))
  const names = fallbacks.map(fallback => fallback.label).join(", ")
  const details = [
    vendorId === "custom" ? t("aiProviders.custom") : vendorOf(account, vendors).name,
    t(`aiProviders.authModes.${authModes[authMode]}`),
    model
      ? withoutProviderKey(model, runtimeProviderKey(account))
      : t("aiProviders.overview.noModelSelected"),
    names && t("aiProviders.card.fallbacks", { count: fallbacks.length, names }),
  ]
  return (
    <li
      data-testid="provider-account"
      aria-label={label}
      className="flex items-center gap-3 py-3.5 pr-2 pl-3.5"
    >
      <div className="min-w-0 flex-1">
        <div className="font-medium wrap-anywhere">{label}</div>
        <div className="mt-0.5 text-pretty text-[13px] text-muted wrap-anywhere">
          {details.filter(Boolean).join(" · ")}
        </div>
      </div>
      <KeyText accountId={id} isNeeded={authMode === "api_key"} />
      <DefaultMark accountId={id} />
      <div className="flex">
        <IconButton icon={Pencil} label={t("common:actions.edit")} onClick={onEdit} />
        <IconButton icon={Trash2} label={t("aiProviders.card.delete")} onClick={onDelete} />
      </div>
    </li>
  )
}

function KeyText({ accountId, isNeeded }: { accountId: string; isNeeded: boolean }) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders" })
  const status = useProvidersStore(({ statuses }) => statuses.find(({ id }) => id === accountId))
  // "sk-a*******wxyz" becomes "sk-a…wxyz", and a key that is masked as a whole "••••••".
  const masked = status?.keyMasked?.replace(/(?<=.)\*+(?=.)/, "…").replace(/^[*…]+$/, "••••••")
  const text = isNeeded ? masked || t("card.noKey") : t("notRequired")
  return <span className="shrink-0 text-[13px] text-muted">{text}</span>
}

/** Badge and button take the same space, so that the layout doesn't shift when another account becomes the default. */
function DefaultMark({ accountId }: { accountId: string }) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders.card" })
  const isDefault = useProvidersStore(({ defaultAccountId }) => defaultAccountId === accountId)
  const [isChanging, setChanging] = useState(false)
  const mark = useRef<HTMLDivElement>(null)
  const choose = async () => {
    setChanging(true)
    await makeDefault(accountId)
    setChanging(false)
    // The focused button is about to become invisible.
    if (useProvidersStore.getState().defaultAccountId !== accountId) return
    if (mark.current?.contains(document.activeElement)) {
      mark.current.nextElementSibling?.querySelector("button")?.focus()
    }
  }
  return (
    <div ref={mark} className="grid shrink-0 justify-items-end *:[grid-area:1/1]">
      <Button
        variant="outline"
        size="sm"
        busy={isChanging}
        onClick={choose}
        className={isDefault ? "invisible" : undefined}
      >
        {t("setDefault")}
      </Button>
      {isDefault && (
        <span className="flex self-center">
          <Badge tone="accent">{t("default")}</Badge>
        </span>
      )}
    </div>
  )
}
