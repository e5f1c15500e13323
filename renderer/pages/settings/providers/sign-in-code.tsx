import { Check, Copy, ExternalLink } from "lucide-react"
import { useTranslation } from "react-i18next"
import type { OAuthCode } from "../../../../common/host-events.ts"
import { Button } from "../../../ui/button.tsx"
import { IconButton } from "../../../ui/icon-button.tsx"
import { useCopy } from "../../../ui/use-copy.ts"
import { openWebPage } from "./open-web-page.ts"

/** Shows the code that the user has to enter on the provider's page. */
export function SignInCode({ code }: { code: Extract<OAuthCode, { userCode: string }> }) {
  const { t } = useTranslation(["settings", "common"])
  const { copied, copy } = useCopy()
  return (
    <>
      <ol className="list-decimal space-y-0.5 pl-5 text-[13px]">
        <li>{t("aiProviders.oauth.step1")}</li>
        <li>{t("aiProviders.oauth.step2")}</li>
        <li>{t("aiProviders.oauth.step3")}</li>
      </ol>
      <div className="flex items-center gap-2 self-stretch rounded-lg border border-line bg-canvas py-2 pr-2 pl-4">
        <code
          data-testid="sign-in-code"
          className="min-w-0 flex-1 select-all font-mono font-semibold text-[24px] tracking-wider wrap-anywhere"
        >
          {code.userCode}
        </code>
        <IconButton
          icon={copied ? Check : Copy}
          label={copied ? t("aiProviders.oauth.codeCopied") : t("common:actions.copy")}
          onClick={() => copy(code.userCode)}
        />
      </div>
      <Button onClick={() => openWebPage(code.verificationUri)}>
        <ExternalLink size={14} aria-hidden /> {t("aiProviders.oauth.openLoginPage")}
      </Button>
    </>
  )
}
