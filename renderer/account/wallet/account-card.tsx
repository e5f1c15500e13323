/*
 * Draws the account in one of two layouts: a round avatar button when collapsed, otherwise a row
 * with the names and an icon button. Both take their texts from accountIdentity and open the same
 * LogOutDialog. The dialog does the signing out, while this component only remembers whether it is
 * open.
 */
import { LogOut } from "lucide-react"
import { useState } from "react"
import { useTranslation } from "react-i18next"
import { IconButton } from "../../ui/icon-button.tsx"
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { AccountAvatar } from "./account-avatar.tsx"
import { accountIdentity } from "./account-identity.ts"
import { LogOutDialog } from "./log-out-dialog.tsx"
import { RoundButton } from "./round-button.tsx"

/** Shows who is signed in, with a button to sign out. */
export function AccountCard({ collapsed }: { collapsed: boolean }) {
  const { t } = useTranslation("business")
  const info = usePlatformApiKeyStore(account => account.info)
  // Kept outside the two layouts, like the dialog itself, so the question stays open if the
  // sidebar is collapsed or expanded meanwhile.
  const [isAsking, setAsking] = useState(false)
  // For the nickname "Bob" and the user name "bob123", primary is "Bob" and handle is "bob123".
  // With only one of the names, handle is empty and both layouts leave its line out. Without a
  // profile the fallback texts appear, so the card can be drawn before the profile arrives.
  const { initial, avatar, primary, handle } = accountIdentity(info)
  const openDialog = () => setAsking(true)
  return (
    <>
      {collapsed ? (
        <RoundButton
          lang="zh"
          data-testid="sidebar-user-card-collapsed"
          aria-label="退出登录"
          onClick={openDialog}
          tooltip={
            <>
              <b>{primary}</b>
              {handle && <div>{handle}</div>}
              <div>{t("account.clickToLogout")}</div>
            </>
          }
        >
          <AccountAvatar initial={initial} avatar={avatar} size="sm" />
        </RoundButton>
      ) : (
        <div
          data-testid="sidebar-user-card"
          className="flex h-[50px] items-center gap-[8px] px-[6px] low:h-[34px]"
        >
          <AccountAvatar initial={initial} avatar={avatar} />
          <div className="min-w-0 flex-1 leading-[17px] low:flex low:items-baseline low:gap-1.5">
            <div title={primary} className="truncate font-semibold text-[13px]">
              {primary}
            </div>
            {handle && (
              <div title={handle} className="truncate text-[11px] text-faint">
                {handle}
              </div>
            )}
          </div>
          <IconButton
            icon={LogOut}
            label={t("account.logout")}
            data-testid="sidebar-user-logout"
            onClick={openDialog}
          />
        </div>
      )}
      <LogOutDialog open={isAsking} onClose={() => setAsking(false)} />
    </>
  )
}
