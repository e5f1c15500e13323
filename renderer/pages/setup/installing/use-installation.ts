import i18next from "i18next"
import { useEffect, useEffectEvent, useState } from "react"
import { toast } from "sonner"
import { hostApi } from "../../../core/host/host-api.ts"

export type Installation = { status: "installing" | "completed" } | { status: "failed"; error: string }

/** So long the end of the installation can be seen. */
const restMs = 1800

interface Reactions {
  onInstalled: () => void
  onFailed: () => void
  /** A little later. */
  onRested: () => void
}

/** Installs the environment as long as the step is shown. Afterwards its end changes nothing on the page. */
export function useInstallation(reactions: Reactions): Installation {
  const [installation, setInstallation] = useState<Installation>({ status: "installing" })
  const onInstalled = useEffectEvent(reactions.onInstalled)
  const onFailed = useEffectEvent(reactions.onFailed)
  const onRested = useEffectEvent(reactions.onRested)

  useEffect(() => {
    let isShown = true
    let rest: ReturnType<typeof setTimeout>
    let notice: string | number | undefined
    const complete = () => {
      setInstallation({ status: "completed" })
      onInstalled()
      rest = setTimeout(() => onRested(), restMs)
    }
    const fail = (message: string, error: string) => {
      setInstallation({ status: "failed", error })
      onFailed()
      // In a low window its usual place is that of the button that leads on.
      notice = toast.error(message, { position: "bottom-left" })
    }
    // The main process has one installation for all who ask, so asking anew is safe.
    hostApi.uv.installAll().then(
      answer => {
        if (!isShown) return
        if (answer.success) complete()
        else
          fail(
            i18next.t("setup:installing.failed"),
            answer.error || i18next.t("setup:installing.unexplained"),
          )
      },
      error => isShown && fail(i18next.t("setup:installing.broke"), String(error)),
    )
    return () => {
      isShown = false
      clearTimeout(rest)
      if (notice !== undefined) toast.dismiss(notice)
    }
  }, [])

  return installation
}
