import { RefreshCw } from "lucide-react"
import { useState } from "react"
import { useTranslation } from "react-i18next"
import { hostApi } from "../../../core/host/host-api.ts"
import { Button } from "../../../ui/button.tsx"
import { copyText } from "../../../ui/copy-text.ts"
import { Tool } from "./tool.tsx"
import { ValueField } from "./value-field.tsx"

/** The token for the gateway's own web page. It is requested only when the user wants to see it. */
export function useGatewayToken() {
  const [token, setToken] = useState("")
  const load = async () => {
    const response = await hostApi.gateway.controlUi().catch(() => null)
    if (response?.success && response.token) setToken(response.token)
  }
  return { token, load }
}

export function GatewayToken({ token, load }: ReturnType<typeof useGatewayToken>) {
  const { t } = useTranslation(["settings", "common"])
  const label = t("developer.gatewayToken")
  return (
    <Tool
      label={label}
      description={t("developer.gatewayTokenDesc")}
      buttons={
        <>
          <Button variant="outline" size="sm" onClick={load}>
            <RefreshCw size={14} aria-hidden />
            {t("common:actions.load")}
          </Button>
          <Button
            variant="outline"
            size="sm"
            disabled={!token}
            onClick={() =>
              copyText(token, t("developer.tokenCopied"), error => `Failed to copy token: ${error}`)
            }
          >
            {t("common:actions.copy")}
          </Button>
        </>
      }
    >
      <ValueField
        label={label}
        value={token}
        placeholder={t("developer.tokenUnavailable")}
        data-testid="settings-developer-gateway-token"
      />
    </Tool>
  )
}
