/*
 * Keeps the stored image settings and the editable form side by side and moves data between them
 * and the host. Loading, saving and clearing end the same way: the answer goes to `show`, which
 * replaces the settings and derives the next form. Faults are computed from the form on each
 * render, and `save` stops if it finds one. `load` and `save` show their own failures as toasts,
 * while `clear` rejects and leaves that to its caller.
 */
import { useCallback, useEffect, useState } from "react"
import { flushSync } from "react-dom"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { ImageGenerationSettings } from "../../../common/host/media.ts"
import { errorMessage } from "../../core/errors.ts"
import { useFormErrors } from "../../ui/use-form-errors.ts"
import {
  afterSave,
  emptyForm,
  fieldOfFault,
  findFault,
  formOf,
  hasChanged,
  type ImageForm,
  toPayload,
} from "./image-form.ts"
import { loadImageGenerationSettings, saveImageGenerationSettings } from "./image-requests.ts"

export type ImageSettings = ReturnType<typeof useImageSettings>

/** The stored settings, and the state of their form. A failed request changes neither. */
export function useImageSettings() {
  const { t } = useTranslation("dashboard", { keyPrefix: "imageGeneration" })
  const [settings, setSettings] = useState<ImageGenerationSettings | null>(null)
  const [form, setForm] = useState(emptyForm)
  const [isLoading, setLoading] = useState(true)
  const [isSaving, setSaving] = useState(false)
  /** The `key` of the field for the API key. Each new one mounts the field again, with its text hidden. */
  const [keyField, setKeyField] = useState(0)

  // `next` receives the form as it is when the answer arrives, so edits made during the request
  // can be kept.
  const show = useCallback((received: ImageGenerationSettings, next: (now: ImageForm) => ImageForm) => {
    const focused = document.activeElement
    // The new field for the key has to be in the document before the check below, hence the
    // synchronous render.
    flushSync(() => {
      setSettings(received)
      setForm(next)
      setKeyField(count => count + 1)
    })
    // A focused element that was replaced by the new mount is no longer connected. Its successor
    // is found by the same id and takes over the focus.
    if (focused && !focused.isConnected) document.getElementById(focused.id)?.focus()
  }, [])

  const load = useCallback(async () => {
    setLoading(true)
    try {
      const response = await loadImageGenerationSettings()
      show(response, () => formOf(response))
    } catch (error) {
      toast.error(errorMessage(error))
    }
    setLoading(false)
  }, [show])
  useEffect(() => void load(), [load])

  const fault = settings && findFault(form, settings)
  const faults = useFormErrors<keyof ImageForm>(fault ? { [fieldOfFault[fault]]: t(`errors.${fault}`) } : {})

  const save = async () => {
    if (!settings || isSaving) return
    const problem = faults.find()
    if (problem) return void toast.error(problem)
    setSaving(true)
    try {
      const response = await saveImageGenerationSettings(toPayload(form))
      // `form` is still the one from the render in which the save began, and so equals what was
      // sent, while `now` is the current one.
      show(response, now => afterSave(now, form, response))
      toast.success(t("toast.saved"))
    } catch (error) {
      toast.error(errorMessage(error))
    }
    setSaving(false)
  }

  const clear = async () => {
    // Has no catch on purpose: `ClearButton` relies on the rejection to keep its dialog open and
    // to show the error.
    const response = await saveImageGenerationSettings({ openAiRelayEnabled: false })
    // The request leaves the timeout out, so its text stays in the form, even if unsaved.
    show(response, now => ({ ...emptyForm, timeout: now.timeout }))
    faults.mark()
    toast.success(t("toast.cleared"))
  }

  return {
    settings,
    form,
    faultOf: faults.of,
    change: (fields: Partial<ImageForm>) => setForm(now => ({ ...now, ...fields })),
    hasChanged: settings !== null && hasChanged(form, settings),
    keyField,
    isLoading,
    load,
    isSaving,
    save,
    clear,
  }
}
