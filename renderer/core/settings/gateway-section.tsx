import { useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { Button } from "../../ui/button.tsx"
import { Row, Section } from "../../ui/section.tsx"
import { gatewayFailure } from "../gateway-state.ts"
import { hostApi } from "../host/host-api.ts"
import { useGatewayStore } from "../stores/gateway.ts"
import { GatewayStatePill } from "./gateway-state-pill.tsx"
import { LogPanel } from "./log-panel.tsx"

const readLog = () =>
  hostApi.logs.recent(100).then(
    ({ content }) => content,
    () => "(Failed to load logs)",
  )

export function GatewaySection() {
  const { t } = useTranslation(["settings", "common"])
  const status = useGatewayStore(gateway => gateway.status)
  const failure = useGatewayStore(gatewayFailure)
  const restart = useGatewayStore(gateway => gateway.restart)
  const [log, setLog] = useState<string | null>(null)
  const logsButton = useRef<HTMLButtonElement>(null)
  const closeLog = () => {
    setLog(null)
    logsButton.current?.focus()
  }

  return (
    <Section title={t("gateway.title")}>
      <div>
        <Row label={t("gateway.status")} description={`${t("gateway.port")}: ${status.port}`}>
          {() => (
            <div className="flex items-center gap-2">
              <GatewayStatePill state={status.state} />
              <Button variant="outline" size="sm" onClick={() => restart("manual_settings_button")}>
                {t("common:actions.restart")}
              </Button>
              <Button
                ref={logsButton}
                variant="outline"
                size="sm"
                aria-expanded={log !== null}
                onClick={async () => setLog(await readLog())}
              >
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
      {log !== null && <LogPanel text={log} onClose={closeLog} />}
    </Section>
  )
}
