import { useState } from "react"
import { useTranslation } from "react-i18next"
import { useSettingsStore } from "../../../core/stores/settings.ts"
import { Section } from "../../../ui/section.tsx"
import { CliCommand, useCliCommand } from "./cli-command.tsx"
import { DiagnosticMode } from "./diagnostic-mode.tsx"
import { Doctor } from "./doctor.tsx"
import { GatewayToken, useGatewayToken } from "./gateway-token.tsx"
import { ProxyForm } from "./proxy-form.tsx"
import { PythonReset, usePythonReset } from "./python-reset.tsx"
import { TelemetryViewer } from "./telemetry-viewer.tsx"
import { useDoctor } from "./use-doctor.ts"
import { useProxyForm } from "./use-proxy-form.ts"

/** Holds the state of all tools, so that switching developer mode off and on loses none of it. */
export function DeveloperSection() {
  const { t } = useTranslation("settings")
  const devMode = useSettingsStore(settings => settings.devModeUnlocked)
  const proxy = useProxyForm()
  const token = useGatewayToken()
  const cliCommand = useCliCommand(devMode)
  const doctor = useDoctor()
  const pythonReset = usePythonReset()
  const [isTelemetryOpen, openTelemetry] = useState(false)
  if (!devMode) return null
  return (
    <Section
      title={<span data-testid="settings-developer-title">{t("developer.title")}</span>}
      data-testid="settings-developer-section"
    >
      <ProxyForm {...proxy} />
      <GatewayToken {...token} />
      <CliCommand {...cliCommand} />
      <Doctor {...doctor} />
      <PythonReset {...pythonReset} />
      <DiagnosticMode />
      <TelemetryViewer isOpen={isTelemetryOpen} onTurn={openTelemetry} />
    </Section>
  )
}
