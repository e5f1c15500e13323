/*
 * Guards the sign-in page and lays it out, with the side panel on the left and the card on the
 * right. It waits for the API key store, leaves for "/" if there is nothing to sign in to or a key
 * is already saved, and shows the card otherwise. The guard follows the store, so the page also
 * closes by itself as soon as a key is saved.
 */
import { ArrowLeft } from "lucide-react"
import { useTranslation } from "react-i18next"
import { Navigate, useLocation, useNavigate } from "react-router"
import icon from "../../../resources/icons/icon.svg"
import { MacDragStrip } from "../../core/layout/mac-drag-strip.tsx"
import { TitleBarSlot } from "../../core/layout/title-bar.tsx"
import { Button } from "../../ui/button.tsx"
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { SidePanel } from "./side-panel.tsx"
import { SignInCard } from "./sign-in-card.tsx"

/** The sign-in to the platform. Its texts are Chinese in every language. */
export function PlatformLoginPage() {
  const initialized = usePlatformApiKeyStore(store => store.initialized)
  const canSignIn = usePlatformApiKeyStore(store => store.hasAddress && !store.saved)
  // Deciding before the store is initialized could redirect a user who is able to sign in. The
  // page definition starts that initialization.
  if (!initialized) return null
  // `replace` takes the sign-in page out of the history. Otherwise, going back would lead here and
  // straight to another redirect.
  if (!canSignIn) return <Navigate to="/" replace />
  return (
    <div data-testid="api-key-gate" className="flex h-screen flex-col">
      <TitleBarSlot />
      <div className="relative flex min-h-0 flex-1">
        <div className="absolute top-4 left-[27px] z-10 flex flex-col">
          <MacDragStrip testId="sign-in-drag-strip" />
          <BackButton />
        </div>
        <SidePanel />
        <main lang="zh" className="min-w-0 flex-1 overflow-y-auto [scrollbar-gutter:stable_both-edges]">
          <div className="mx-auto max-w-[508px] px-6 pt-[clamp(24px,calc(50vh-290px),160px)] pb-8 max-md:pt-[64px]">
            <div className="mb-5 flex items-center gap-2.5 lg:hidden">
              <img src={icon} alt="" className="size-[32px]" />
              <div>
                <div className="font-semibold">Tessro</div>
                <div className="text-[13px] text-muted">LumarixAI 授权登录</div>
              </div>
            </div>
            <SignInCard />
          </div>
        </main>
      </div>
    </div>
  )
}

function BackButton() {
  const { t } = useTranslation("common")
  const navigate = useNavigate()
  // React Router gives the first location the key "default". There is no earlier page to return to
  // then, so the button replaces this one with "/". After any navigation within the app the key
  // differs, and the button goes one step back.
  const isFirstPage = useLocation().key === "default"
  return (
    <Button variant="ghost" onClick={() => (isFirstPage ? navigate("/", { replace: true }) : navigate(-1))}>
      <ArrowLeft size={15} aria-hidden />
      {t("actions.back")}
    </Button>
  )
}
