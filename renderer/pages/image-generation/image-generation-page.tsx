/*
 * Puts together the page for the image service's settings: a refresh button in the header, and a
 * form with the endpoint, the agents and the buttons to test, save and clear. A single call of
 * `useImageSettings` holds the state and is passed down, so that the parts work on the same form.
 * A spinner replaces the form during loading. If the first load fails, the form still appears, but
 * with null settings, which keep the three buttons disabled.
 */
import { type FormEvent, useRef } from "react"
import { useTranslation } from "react-i18next"
import { Page } from "../../core/layout/page.tsx"
import { Button } from "../../ui/button.tsx"
import { Spinner } from "../../ui/spinner.tsx"
import { WorkingButton } from "../../ui/working-button.tsx"
import { AgentsSection } from "./agents-section.tsx"
import { ClearButton } from "./clear-button.tsx"
import { EndpointSection } from "./endpoint-section.tsx"
import { isConfigured } from "./image-form.ts"
import { TestImage } from "./test-image.tsx"
import { type ImageSettings, useImageSettings } from "./use-image-settings.ts"

export const ImageGenerationPage = () => (
  <div data-testid="image-generation-page" className="h-full">
    <ImageGenerationSettingsPanel />
  </div>
)

/** The settings of the service that generates images for the agents. */
function ImageGenerationSettingsPanel() {
  const { t } = useTranslation(["dashboard", "common"])
  // Called above the spinner, so the state outlives the form, which is unmounted during a refresh.
  // A successful refresh replaces unsaved edits; a failed one leaves them.
  const imageSettings = useImageSettings()
  return (
    <div data-testid="image-generation-settings" className="h-full">
      <Page
        title={<span data-testid="image-generation-settings-title">{t("imageGeneration.title")}</span>}
        subtitle={t("imageGeneration.description")}
        action={
          <Button
            variant="outline"
            size="sm"
            data-testid="image-generation-refresh"
            busy={imageSettings.isLoading}
            onClick={imageSettings.load}
          >
            {t("common:actions.refresh")}
          </Button>
        }
      >
        {imageSettings.isLoading ? (
          <Spinner className="mx-auto mt-10 size-5! text-muted" />
        ) : (
          <Settings imageSettings={imageSettings} />
        )}
      </Page>
    </div>
  )
}

/**
 * Mounted anew after each load, so state further down, such as the agent chosen for a test, starts
 * afresh.
 */
function Settings({ imageSettings }: { imageSettings: ImageSettings }) {
  const { t } = useTranslation("dashboard", { keyPrefix: "imageGeneration" })
  const { settings, hasChanged, isSaving } = imageSettings
  // Links two siblings: `EndpointSection` attaches the ref to its input, and `ClearButton` leads
  // the focus there once the settings are cleared.
  const baseUrlField = useRef<HTMLInputElement>(null)
  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and navigate, which would discard the
    // state of the page.
    event.preventDefault()
    // Needs no `await` or catch, since `save` turns a failed request into a toast.
    imageSettings.save()
  }
  return (
    // The browser's own messages about invalid fields would have another language and look.
    <form noValidate onSubmit={submit} className="flex flex-col gap-6">
      <EndpointSection imageSettings={imageSettings} baseUrlField={baseUrlField} />
      <AgentsSection agents={settings?.agents ?? []} />
      <div className="flex flex-wrap items-center gap-2">
        <TestImage settings={settings} hasChanged={hasChanged} />
        <WorkingButton
          type="submit"
          className="ml-auto"
          data-testid="image-generation-save"
          disabled={!hasChanged}
          work={isSaving && t("saving")}
        >
          {t("save")}
        </WorkingButton>
        <ClearButton
          disabled={!settings || !isConfigured(settings)}
          onClear={imageSettings.clear}
          onCleared={() => baseUrlField.current?.focus()}
        />
      </div>
    </form>
  )
}
