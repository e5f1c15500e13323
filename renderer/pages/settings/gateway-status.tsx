import { useTranslation } from "react-i18next"
import { gatewayFailure } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { Button } from "../../ui/button.tsx"
import { Row } from "../../ui/section.tsx"
import { GatewayStatePill } from "./gateway-state-pill.tsx"
import { LogPanel, useRecentLog } from "./log-panel.tsx"

/** Shows the gateway's state, a button that restarts it, and the application's log. */
export function GatewayStatus() {
  const { t } = useTranslation(["settings", "common", "chat"])
  const status = useGatewayStore(gateway => gateway.status)
  const failure = useGatewayStore(gatewayFailure)
  const restart = useGatewayStore(gateway => gateway.restart)
  const { log, buttonProps, closeLog } = useRecentLog()

  return (
    <>
      <div>
        <Row label={t("gateway.status")} description={`${t("gateway.port")}: ${status.port}`}>
          {() => (
            <div className="flex items-center gap-2">
              <GatewayStatePill state={status.state} />
              <Button variant="outline" size="sm" onClick={() => restart("manual_settings_button")}>
                {t("common:actions.restart")}
              </Button>
              <Button {...buttonProps} variant="outline" size="sm">
                {t("gateway.logs")}
              </Button>
            </div>
          )}
        </Row>
        {failure && (
          <p
            role="alert"
            className="-mt-1 whitespace-pre-wrap px-3.5 pb-3.5 text-[13px] text-danger wrap-anywhere"
          >
            {failure}
          </p>
        )}
      </div>
      {log !== null && (
        <LogPanel
          log={log}
          onClose={closeLog}
          texts={{
            title: t("gateway.appLogs"),
            openFolder: t("gateway.openFolder"),
            close: t("common:actions.close"),
            empty: t("chat:noLogs"),
          }}
        />
      )}
    </>
  )
}
