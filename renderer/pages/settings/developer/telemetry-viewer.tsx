import { useTranslation } from "react-i18next"
import { Button } from "../../../ui/button.tsx"
import { TelemetryPanel } from "./telemetry-panel.tsx"
import { Tool } from "./tool.tsx"

interface TelemetryViewerProps {
  isOpen: boolean
  onTurn: (isOpen: boolean) => void
}

export function TelemetryViewer({ isOpen, onTurn }: TelemetryViewerProps) {
  const { t } = useTranslation(["settings", "common"])
  return (
    <Tool
      label={t("developer.telemetryViewer")}
      description={t("developer.telemetryViewerDesc")}
      buttons={
        <Button variant="outline" size="sm" aria-expanded={isOpen} onClick={() => onTurn(!isOpen)}>
          {t(isOpen ? "common:actions.hide" : "common:actions.show")}
        </Button>
      }
    >
      {isOpen && <TelemetryPanel />}
    </Tool>
  )
}
