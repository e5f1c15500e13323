import { useEffect, useRef } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { useUpdatesStore } from "../stores/updates.ts"
import { UpdateToastCard, type UpdateToastVariant } from "./update-toast-card.tsx"

const variants: UpdateToastVariant[] = ["available", "downloaded"]
const idOf = (variant: UpdateToastVariant) => `tessro-update-${variant}`

/** Milliseconds. A toast that is still being dismissed would remove a new one with the same id. */
const dismissalMs = 300

/** Shows a toast for each new version, and another one when it is ready to be installed. */
export function UpdateToasts() {
  const { t } = useTranslation("settings", { keyPrefix: "updates.toast" })
  const status = useUpdatesStore(updates => updates.status)
  const version = useUpdatesStore(updates => updates.updateInfo?.version) || t("unknownVersion")
  const shownVersions = useRef<Partial<Record<UpdateToastVariant, string>>>({})

  useEffect(() => {
    for (const variant of variants.filter(variant => variant !== status)) {
      toast.dismiss(idOf(variant))
      delete shownVersions.current[variant]
    }
    const variant = variants.find(variant => variant === status)
    if (!variant || shownVersions.current[variant] === version) return
    const timer = setTimeout(() => {
      shownVersions.current[variant] = version
      showToast(variant, version, () => delete shownVersions.current[variant])
    }, dismissalMs)
    return () => clearTimeout(timer)
  }, [status, version])
  return null
}

function showToast(variant: UpdateToastVariant, version: string, forget: () => void): void {
  const id = idOf(variant)
  const dismiss = () => toast.dismiss(id)
  const act = () => {
    dismiss()
    forget()
    const { downloadUpdate, installUpdate } = useUpdatesStore.getState()
    if (variant === "available") downloadUpdate()
    else installUpdate()
  }
  const card = (
    <UpdateToastCard variant={variant} version={version} onPrimaryAction={act} onDismiss={dismiss} />
  )
  toast.custom(() => card, { id, duration: Number.POSITIVE_INFINITY, position: "bottom-left" })
}
