import { RotateCw } from "lucide-react"
import { useEffect, useEffectEvent } from "react"
import { useTranslation } from "react-i18next"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { Button } from "../../../ui/button.tsx"
import { LogPanel, useRecentLog } from "../../settings/log-panel.tsx"
import { success } from "./check.ts"
import { CheckRow } from "./check-row.tsx"
import { EnvironmentIssue } from "./environment-issue.tsx"
import { useRuntimeChecks } from "./use-runtime-checks.ts"

/** Calls `onStatusChange` with whether the wizard can continue. */
export function RuntimeStep({ onStatusChange }: { onStatusChange: (isReady: boolean) => void }) {
  const { t } = useTranslation("setup")
  const { program, folder, gateway, run, startGateway, canStartGateway, isReady } = useRuntimeChecks()
  const isLongError = useGatewayStore(({ status }) => status.startupErrorCode === "windows-process-init")
  const { log, buttonProps, closeLog } = useRecentLog()

  const report = useEffectEvent(onStatusChange)
  useEffect(() => report(isReady), [isReady])

  return (
    <>
      <div className="flex min-h-[48px] items-center gap-2 px-[14px] py-[7px]">
        <h2 className="min-w-0 flex-1 font-medium">{t("runtime.title")}</h2>
        <Button {...buttonProps} variant="ghost" size="sm">
          {t("runtime.viewLogs")}
        </Button>
        <Button variant="outline" size="sm" onClick={run}>
          <RotateCw size={13} aria-hidden />
          {t("runtime.recheck")}
        </Button>
      </div>
      {/* Node.js ships with Tessro, so its check always succeeds. */}
      <CheckRow label={t("runtime.nodejs")} check={success(t("runtime.status.success"))} />
      <CheckRow
        label={t("runtime.brantlix")}
        path={folder}
        check={program}
        data-testid="setup-runtime-brantlix"
      />
      <CheckRow
        label={t("runtime.gateway")}
        check={gateway}
        wrap={isLongError}
        data-testid="setup-runtime-gateway"
      >
        {canStartGateway && (
          <Button variant="outline" size="sm" onClick={startGateway}>
            {t("runtime.startGateway")}
          </Button>
        )}
      </CheckRow>
      {program.status === "error" && <EnvironmentIssue />}
      {log !== null && (
        <div ref={scrollIntoView}>
          <LogPanel
            log={log}
            onClose={closeLog}
            texts={{
              title: t("runtime.logs.title"),
              openFolder: t("runtime.logs.openFolder"),
              close: t("runtime.logs.close"),
              empty: t("runtime.logs.noLogs"),
            }}
          />
        </div>
      )}
    </>
  )
}

/** In a low window, the log opens below the visible area. */
const scrollIntoView = (panel: HTMLElement | null) => panel?.scrollIntoView({ block: "nearest" })
