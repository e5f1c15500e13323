import i18next from "i18next"
import { useEffect, useEffectEvent, useState } from "react"
import { toast } from "sonner"
import { hostApi } from "../../../core/host/host-api.ts"

export type Installation = { status: "installing" | "completed" } | { status: "failed"; error: string }

/** Milliseconds. How long the completed installation stays visible. */
const completedMs = 1800

interface InstallationCallbacks {
  onInstalled: () => void
  onFailed: () => void
  /** Called `completedMs` after `onInstalled`. */
  onDone: () => void
}

/** Installs the environment. If the step is left earlier, the result no longer changes the page. */
export function useInstallation(reactions: InstallationCallbacks): Installation {
  const [installation, setInstallation] = useState<Installation>({ status: "installing" })
  const onInstalled = useEffectEvent(reactions.onInstalled)
  const onFailed = useEffectEvent(reactions.onFailed)
  const onDone = useEffectEvent(reactions.onDone)

  useEffect(() => {
    let isShown = true
    let completedTimer: ReturnType<typeof setTimeout>
    let toastId: string | number | undefined
    const complete = () => {
      setInstallation({ status: "completed" })
      onInstalled()
      completedTimer = setTimeout(() => onDone(), completedMs)
    }
    const fail = (message: string, error: string) => {
      setInstallation({ status: "failed", error })
      onFailed()
      // In a low window, the default position would cover the button that leads to the next step.
      toastId = toast.error(message, { position: "bottom-left" })
    }
    // Can be called again at any time: the main process runs one installation, and returns its result to all callers.
    hostApi.uv.installAll().then(
      response => {
        if (!isShown) return
        if (response.success) complete()
        else
          fail(
            i18next.t("setup:installing.failed"),
            response.error || i18next.t("setup:installing.unexplained"),
          )
      },
      error => isShown && fail(i18next.t("setup:installing.broke"), String(error)),
    )
    return () => {
      isShown = false
      clearTimeout(completedTimer)
      if (toastId !== undefined) toast.dismiss(toastId)
    }
  }, [])

  return installation
}
