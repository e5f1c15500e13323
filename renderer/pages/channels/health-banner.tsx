import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { GatewayHealthSummary } from "../../../common/gateway-health.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { requireSuccess } from "../../core/stores/require-success.ts"
import { Button } from "../../ui/button.tsx"
import { Callout } from "../../ui/callout.tsx"
import { copyText } from "../../ui/copy-text.ts"
import { useChannelsView } from "./view/view-store.ts"

/** Warns that the gateway is degraded or unresponsive, and offers a restart and diagnostics. */
export function HealthBanner({ health }: { health: GatewayHealthSummary }) {
  const { t } = useTranslation("channels", { keyPrefix: "health" })
  const [diagnostics, setDiagnostics] = useState<{ health: GatewayHealthSummary; text: string }>()
  const [isBusy, setBusy] = useState(false)
  const [reason] = health.reasons

  // Hides the diagnostics once the gateway's health changes, since they are outdated then.
  const snapshot = diagnostics?.health === health ? diagnostics.text : undefined

  const diagnosticsError = (error: unknown) => t("diagnosticsCopyFailed", { error: errorMessage(error) })
  const withDiagnostics = async (use: (text: string) => unknown) => {
    setBusy(true)
    try {
      await use(JSON.stringify(await hostApi.diagnostics.gatewaySnapshot(), null, 2))
    } catch (error) {
      toast.error(diagnosticsError(error))
    }
    setBusy(false)
  }
  const copy = (text: string) => copyText(text, t("diagnosticsCopied"), diagnosticsError)
  const restart = async () => {
    try {
      requireSuccess(await hostApi.gateway.restart("channel_health_button"), "Failed to restart gateway")
      setDiagnostics(undefined)
      toast.success(t("restartTriggered"))
      useChannelsView.getState().load({ probe: true })
    } catch (error) {
      toast.error(t("restartFailed", { error: errorMessage(error) }))
    }
  }

  return (
    <Callout
      data-testid="channels-health-banner"
      tone={health.state === "unresponsive" ? "danger" : "warn"}
      title={t(`state.${health.state as "degraded" | "unresponsive"}`)}
    >
      {reason && t(`reasons.${reason}`)}
      <div className="mt-2 mb-1 flex flex-wrap gap-2">
        <Button variant="outline" size="sm" data-testid="channels-restart-gateway" onClick={restart}>
          {t("restartGateway")}
        </Button>
        <Button
          variant="outline"
          size="sm"
          data-testid="channels-copy-diagnostics"
          aria-disabled={isBusy || undefined}
          onClick={() => isBusy || withDiagnostics(copy)}
        >
          {t("copyDiagnostics")}
        </Button>
        <Button
          variant="outline"
          size="sm"
          data-testid="channels-toggle-diagnostics"
          aria-disabled={isBusy || undefined}
          onClick={() =>
            isBusy ||
            (snapshot ? setDiagnostics(undefined) : withDiagnostics(text => setDiagnostics({ health, text })))
          }
        >
          {t(snapshot ? "hideDiagnostics" : "viewDiagnostics")}
        </Button>
      </div>
      {snapshot && (
        <figure className="mt-3 mb-1">
          <figcaption className="font-medium">{t("diagnosticsTitle")}</figcaption>
          <pre
            data-testid="channels-diagnostics"
            // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard
            tabIndex={0}
            className="mt-1 max-h-[320px] overflow-auto rounded-lg border border-line bg-surface p-2.5 font-mono text-[12px] leading-[17px]"
          >
            {snapshot}
          </pre>
        </figure>
      )}
    </Callout>
  )
}
