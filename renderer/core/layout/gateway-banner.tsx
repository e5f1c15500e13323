import { useTranslation } from "react-i18next"
import { cx } from "../../ui/cx.ts"
import { Spinner } from "../../ui/spinner.tsx"
import { isGatewayTransitioning, isGatewayWarmingUp } from "../gateway-state.ts"
import { useGatewayStore } from "../stores/gateway.ts"

/** Says that the gateway isn't ready yet. It grows from the sidebar's end, so nothing else moves. */
export function GatewayBanner({ collapsed }: { collapsed: boolean }) {
  const { t } = useTranslation("common")
  const restarting = useGatewayStore(({ status }) => isGatewayTransitioning(status))
  const warmingUp = useGatewayStore(({ status }) => isGatewayWarmingUp(status))
  const visible = restarting || warmingUp
  const text = restarting ? t("gateway.restarting") : t("gateway.warmingUp")
  return (
    <div
      role="status"
      data-testid="sidebar-gateway-restarting"
      data-state={visible ? "visible" : "hidden"}
      data-mode={restarting ? "restarting" : warmingUp ? "warming-up" : "idle"}
      aria-hidden={!visible}
      aria-label={text}
      title={text}
      className={cx(
        "flex shrink-0 flex-col justify-end overflow-hidden text-warn transition-[height,opacity] duration-200",
        visible ? "h-[28px]" : "h-0 opacity-0",
      )}
    >
      <div
        className={cx(
          "flex h-[28px] shrink-0 items-center gap-2 text-[12px]",
          collapsed ? "justify-center" : "px-[10px]",
        )}
      >
        <Spinner />
        {!collapsed && <span className="truncate">{text}</span>}
      </div>
    </div>
  )
}
