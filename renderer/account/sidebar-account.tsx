/*
 * Picks what the foot of the sidebar shows from the state of the API key store: the balance and
 * account cards once a key is saved, an entry that leads to the sign-in page while none is, or
 * nothing at all. Both decisions come from store selectors, so the sidebar changes by itself when
 * the user signs in or out.
 */
import { LogIn } from "lucide-react"
import { useTranslation } from "react-i18next"
import { useNavigate } from "react-router"
import { SidebarButton } from "../core/layout/sidebar-buttons.tsx"
import { cx } from "../ui/cx.ts"
import { usePlatformApiKeyStore } from "./api-key-store.ts"
import { AccountCard } from "./wallet/account-card.tsx"
import { BalanceCard } from "./wallet/balance-card.tsx"

/** The user's account on the platform, at the foot of the sidebar. */
export function SidebarAccount({ collapsed }: { collapsed: boolean }) {
  const saved = usePlatformApiKeyStore(account => account.saved)
  // Without an address the sign-in page redirects to "/", so an entry leading there would be of no
  // use. The entry also stays away until the store is initialized.
  const canSignIn = usePlatformApiKeyStore(({ initialized, hasAddress }) => initialized && hasAddress)
  if (!saved) return canSignIn && <SignInEntry collapsed={collapsed} />
  return (
    <div className="shrink-0 px-[9px] pt-[9px]">
      <div
        className={cx(
          collapsed
            ? "flex flex-col items-center gap-[6px]"
            : "divide-y divide-line rounded-lg border border-line bg-surface",
        )}
      >
        <BalanceCard collapsed={collapsed} />
        <AccountCard collapsed={collapsed} />
      </div>
    </div>
  )
}

function SignInEntry({ collapsed }: { collapsed: boolean }) {
  const { t } = useTranslation("business")
  const navigate = useNavigate()
  return (
    <div className="shrink-0 px-[9px] pt-[6px]">
      <SidebarButton
        icon={LogIn}
        label={t("auth.actions.login")}
        collapsed={collapsed}
        data-testid="sidebar-sign-in"
        onClick={() => navigate("/api-key")}
      />
    </div>
  )
}
