import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { AppSettings } from "../../../../common/app-settings.ts"
import { describeAppError } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { useSettingsStore } from "../../../core/stores/settings.ts"
import { recordUiTelemetry } from "../../../core/ui-telemetry.ts"

const textKeys = [
  "proxyServer",
  "proxyHttpServer",
  "proxyHttpsServer",
  "proxyAllServer",
  "proxyBypassRules",
] as const

type ProxyText = (typeof textKeys)[number]
type ProxyFields = Pick<AppSettings, ProxyText | "proxyEnabled">

const proxyFields = (source: ProxyFields): ProxyFields => ({
  proxyEnabled: source.proxyEnabled,
  ...mapTexts(key => source[key]),
})

/** The state of the form for the proxy settings, which apply once they are saved. */
export function useProxyForm() {
  const { t } = useTranslation("settings", { keyPrefix: "gateway" })
  const [isSaving, setSaving] = useState(false)
  const stored = useSettingsStore()
  const [lastStored, setLastStored] = useState(() => proxyFields(stored))
  const [drafts, setDrafts] = useState(lastStored)

  const changed = Object.entries(proxyFields(stored)).filter(
    ([key, value]) => lastStored[key as ProxyText] !== value,
  )
  if (changed.length) {
    setLastStored(proxyFields(stored))
    setDrafts({ ...drafts, ...Object.fromEntries(changed) })
  }

  const sent: ProxyFields = { proxyEnabled: drafts.proxyEnabled, ...mapTexts(key => drafts[key].trim()) }
  const isDirty = Object.entries(sent).some(([key, value]) => stored[key as ProxyText] !== value)

  const save = async () => {
    setSaving(true)
    try {
      const { settings } = await hostApi.settings.setMany(sent)
      const saved = proxyFields({ ...sent, ...settings })
      updateStore(saved)
      // Shows the values as stored, since the main process may have normalised them. Fields that have changed during
      // the request keep their new text.
      setDrafts(now => {
        const asSent = Object.entries(saved).filter(
          ([key]) => now[key as ProxyText] === drafts[key as ProxyText],
        )
        return { ...now, ...Object.fromEntries(asSent) }
      })
      toast.success(t("proxySaved"))
      recordUiTelemetry("settings.proxy_saved", { enabled: saved.proxyEnabled })
    } catch (error) {
      await useSettingsStore.getState().init()
      toast.error(`${t("proxySaveFailed")}: ${describeAppError(error)}`)
    }
    setSaving(false)
  }

  return {
    drafts,
    isDirty,
    isSaving,
    save,
    change: (fields: Partial<ProxyFields>) => setDrafts(now => ({ ...now, ...fields })),
  }
}

const mapTexts = (read: (key: ProxyText) => string) =>
  Object.fromEntries(textKeys.map(key => [key, read(key)])) as Record<ProxyText, string>

function updateStore(saved: ProxyFields): void {
  const store = useSettingsStore.getState()
  store.setProxyServer(saved.proxyServer)
  store.setProxyHttpServer(saved.proxyHttpServer)
  store.setProxyHttpsServer(saved.proxyHttpsServer)
  store.setProxyAllServer(saved.proxyAllServer)
  store.setProxyBypassRules(saved.proxyBypassRules)
  store.setProxyEnabled(saved.proxyEnabled)
}
