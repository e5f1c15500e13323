import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { isDiagnosticMode, setDiagnosticMode } from "../../../core/host/record-call.ts"
import { SwitchRow } from "../switch-row.tsx"

export function DiagnosticMode() {
  const { t } = useTranslation("settings", { keyPrefix: "developer" })
  const [isOn, setOn] = useState(isDiagnosticMode)
  const turn = (on: boolean) => {
    setDiagnosticMode(on)
    setOn(on)
    toast.success(t(on ? "wsDiagnosticEnabled" : "wsDiagnosticDisabled"))
  }
  return (
    <SwitchRow label={t("wsDiagnostic")} description={t("wsDiagnosticDesc")} checked={isOn} onChange={turn} />
  )
}
