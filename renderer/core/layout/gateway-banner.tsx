import { useEffect, useRef } from "react"
import { useTranslation } from "react-i18next"
import { cx } from "../../ui/cx.ts"
import { Spinner } from "../../ui/spinner.tsx"
import { isGatewayTransitioning, isGatewayWarmingUp } from "../gateway-state.ts"
import { useGatewayStore } from "../stores/gateway.ts"

/** Shows that the gateway isn't ready yet. Its opacity is animated, but not its height, so nothing around it slides. */
export function GatewayBanner({ collapsed }: { collapsed: boolean }) {
  const { t } = useTranslation("common")
  const restarting = useGatewayStore(({ status }) => isGatewayTransitioning(status))
  const warmingUp = useGatewayStore(({ status }) => isGatewayWarmingUp(status))
  const visible = restarting || warmingUp
  const text = t(`gateway.${useLastVisible(visible, restarting ? "restarting" : "warmingUp")}`)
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
        "mx-[9px] flex shrink-0 items-center gap-2 overflow-hidden text-[12px] text-warn transition-[opacity,height]",
        visible
          ? "h-[28px] duration-[200ms,0s]"
          : "h-0 opacity-0 delay-[0s,200ms] duration-[200ms,0s] *:[animation-play-state:paused]",
        collapsed ? "justify-center" : "px-[10px]",
      )}
    >
      <Spinner />
      {!collapsed && <span className="truncate">{text}</span>}
    </div>
  )
}

/** Returns `text` while the banner is visible. While it fades out, returns the text that was last visible. */
function useLastVisible<Text>(visible: boolean, text: Text): Text {
  const last = useRef(text)
  useEffect(() => {
    if (visible) last.current = text
  }, [visible, text])
  return visible ? text : last.current
}
