import { useTranslation } from "react-i18next"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { Section } from "../../ui/section.tsx"
import { GatewayStatus } from "./gateway-status.tsx"
import { SwitchRow } from "./switch-row.tsx"

export function GatewaySection() {
  const { t } = useTranslation("settings")
  const gatewayAutoStart = useSettingsStore(settings => settings.gatewayAutoStart)
  const devModeUnlocked = useSettingsStore(settings => settings.devModeUnlocked)
  const telemetryEnabled = useSettingsStore(settings => settings.telemetryEnabled)
  const { setGatewayAutoStart, setDevModeUnlocked, setTelemetryEnabled } = useSettingsStore.getState()
  return (
    <Section title={t("gateway.title")}>
      <GatewayStatus />
      <SwitchRow
        label={t("gateway.autoStart")}
        description={t("gateway.autoStartDesc")}
        checked={gatewayAutoStart}
        onChange={setGatewayAutoStart}
      />
      <SwitchRow
        label={t("advanced.devMode")}
        description={t("advanced.devModeDesc")}
        data-testid="settings-dev-mode-switch"
        checked={devModeUnlocked}
        onChange={setDevModeUnlocked}
      />
      <SwitchRow
        label={t("advanced.telemetry")}
        description={t("advanced.telemetryDesc")}
        checked={telemetryEnabled}
        onChange={setTelemetryEnabled}
      />
    </Section>
  )
}
