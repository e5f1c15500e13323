import { useTranslation } from "react-i18next"
import { cx } from "../../ui/cx.ts"
import type { ShownConnection } from "./view/connection.ts"

const dots: Record<ShownConnection, string> = {
  connected: "bg-ok",
  connecting: "bg-accent animate-pulse",
  degraded: "bg-warn",
  error: "bg-danger",
  disconnected: "bg-faint",
}

export function ConnectionState({ state }: { state: ShownConnection }) {
  const { t } = useTranslation("channels")
  return (
    <span
      // The new key restarts the animation. "connecting" fades in late, so that it doesn't flash if it lasts only a
      // moment.
      key={state}
      className={cx(
        "mr-[4px] flex items-center gap-[6px] text-[13px] text-muted",
        state === "connecting" && "animate-fade-in-late",
      )}
    >
      <span aria-hidden className={cx("size-[7px] rounded-full", dots[state])} />
      {t(`account.connectionStatus.${state}`)}
    </span>
  )
}
