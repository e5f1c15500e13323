/*
 * Lets the user pick an agent, has an image generated with the saved settings and reports the
 * outcome in a toast. The button is enabled once the settings are configured and the form has no
 * unsaved edits. The image itself isn't displayed; the toast gives the duration and, if known, the
 * path.
 */
import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { ImageGenerationSettings } from "../../../common/host/media.ts"
import { errorMessage } from "../../core/errors.ts"
import { Select } from "../../ui/select.tsx"
import { WorkingButton } from "../../ui/working-button.tsx"
import { isConfigured } from "./image-form.ts"
import { firstOutputPath, testImageGenerationWithTimeout } from "./image-requests.ts"

interface TestImageProps {
  settings: ImageGenerationSettings | null
  /** Whether the form has unsaved changes, which a test wouldn't use. */
  hasChanged: boolean
}

/** Has the service generate one image, as one of the agents. */
export function TestImage({ settings, hasChanged }: TestImageProps) {
  const { t } = useTranslation("dashboard", { keyPrefix: "imageGeneration" })
  // Holds the user's choice as an id, or null until one is made.
  const [wanted, setWanted] = useState<string | null>(null)
  const [isTesting, setTesting] = useState(false)
  const agents = settings?.agents ?? []
  // The choice is checked on each render, and one that isn't among the agents falls back to the
  // default: with the agents "main" and "b", the default "main" and the choice "x", the result is
  // "main". Without settings it is undefined, and `test` returns at once.
  const agentId = agents.find(({ id }) => id === wanted)?.id ?? settings?.defaultAgentId

  const test = async () => {
    if (!agentId) return
    setTesting(true)
    try {
      // A test can fail in two ways: with an answer whose `success` is false, or by a rejection
      // such as the timeout, which the catch block handles.
      const response = await testImageGenerationWithTimeout(agentId, t("testPrompt"))
      if (response.success) {
        // Undefined without an output and empty for a blank path; both lead to the message without
        // a path.
        const path = firstOutputPath(response)
        const ms = Math.round(response.durationMs)
        toast.success(path ? t("toast.testSuccessWithPath", { ms, path }) : t("toast.testSuccess", { ms }))
      } else toast.error(response.error || t("toast.testFailed"))
    } catch (error) {
      toast.error(errorMessage(error))
    }
    setTesting(false)
  }

  return (
    <>
      <label htmlFor="image-generation-test-agent" className="text-muted">
        {t("testAgent")}
      </label>
      <Select
        id="image-generation-test-agent"
        data-testid="image-generation-test-agent"
        className="w-auto! min-w-44 max-w-64"
        value={agentId}
        onChange={setWanted}
        disabled={!agents.length}
        options={agents.map(({ id, name, isDefault }) => ({
          value: id,
          label: isDefault ? `${name} (${t("defaultAgent")})` : name,
        }))}
      />
      <WorkingButton
        variant="outline"
        data-testid="image-generation-test-button"
        disabled={!settings || !isConfigured(settings) || hasChanged}
        title={hasChanged ? t("toast.saveBeforeTest") : undefined}
        work={isTesting && t("testing")}
        onClick={test}
      >
        {t("testButton")}
      </WorkingButton>
    </>
  )
}
