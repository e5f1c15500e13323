/*
 * Decides from the account store what the records page shows. UsageRecordsPage supplies the frame,
 * which is loading until the store is initialized. Content then picks one of three views: a notice
 * if there is no address, the records if an account is saved, or else a button that leads to the
 * sign-in.
 */
import { ChartColumn, LogIn, Unplug } from "lucide-react"
import { useTranslation } from "react-i18next"
import { useNavigate } from "react-router"
import { Page } from "../../core/layout/page.tsx"
import { Button } from "../../ui/button.tsx"
import { EmptyState } from "../../ui/empty-state.tsx"
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { UsageRecords } from "./usage-records.tsx"

/** The user's charges on the platform, and the payments to it. */
export function UsageRecordsPage() {
  const { t } = useTranslation("dashboard")
  const initialized = usePlatformApiKeyStore(account => account.initialized)
  return (
    <Page
      data-testid="models-page"
      title={<span data-testid="models-page-title">{t("models.title")}</span>}
      isLoading={!initialized}
    >
      <Content />
    </Page>
  )
}

/**
 * The address is checked first: without one, neither the records nor the sign-in is offered, even
 * if an account is saved.
 */
function Content() {
  const { t } = useTranslation(["dashboard", "business"])
  const navigate = useNavigate()
  const hasAddress = usePlatformApiKeyStore(account => account.hasAddress)
  const isSignedIn = usePlatformApiKeyStore(account => account.saved)
  // Changes from undefined to the id when the profile arrives. As the key it then remounts
  // UsageRecords, whose effect runs only on mount, so the stores are opened again with the id.
  const userId = usePlatformApiKeyStore(account => account.info?.userId)
  if (!hasAddress) return <EmptyState icon={Unplug} title={t("account.noAddress")} />
  // The profile can arrive later, and the requests contain the user's id.
  if (isSignedIn) return <UsageRecords key={userId} />
  return (
    <EmptyState
      icon={ChartColumn}
      title={t("account.signInFirst")}
      action={
        <Button onClick={() => navigate("/api-key")}>
          <LogIn size={16} aria-hidden />
          {t("business:auth.actions.login")}
        </Button>
      }
    />
  )
}
