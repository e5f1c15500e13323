/*
 * Renders the inputs for the image service as controlled fields of one shared form. The texts,
 * faults and setter come from `imageSettings`: an edit goes through `change`, and the new text
 * returns as `form` with the next render. Each `Field` receives what `faultOf` returns for its
 * name and hands its control the props for the input. Nothing is validated or sent here.
 */
import type { RefObject } from "react"
import { useTranslation } from "react-i18next"
import { Field } from "../../ui/field.tsx"
import { Input } from "../../ui/input.tsx"
import { Section } from "../../ui/section.tsx"
import { RelayKeyField } from "./relay-key-field.tsx"
import type { ImageSettings } from "./use-image-settings.ts"

interface EndpointSectionProps {
  imageSettings: ImageSettings
  /**
   * Attached to the input for the URL, so that the owner of the ref can focus it. The page does so
   * after the settings have been cleared.
   */
  baseUrlField: RefObject<HTMLInputElement | null>
}

/** The fields for the service's URL, model, API key and timeout. */
export function EndpointSection({ imageSettings, baseUrlField }: EndpointSectionProps) {
  const { t } = useTranslation("dashboard", { keyPrefix: "imageGeneration" })
  // `change` merges, so each input passes just its own field. The timeout stays a string as well,
  // such as "30000", and an emptied input gives "", which is later sent as null. `min` and `step`
  // only guide the number input, since the page's form has `noValidate`; what may be saved is
  // decided by `findFault`, which accepts 500 too.
  const { form, faultOf, change } = imageSettings
  return (
    <Section title={t("openAiRelay.title")} data-testid="image-generation-openai-relay">
      <div className="flex flex-col gap-4 p-3.5">
        <p className="text-pretty text-[13px] text-muted">{t("openAiRelay.description")}</p>
        <div className="grid grid-cols-2 gap-4">
          <Field {...faultOf("baseUrl")} label={t("openAiRelay.baseUrl")} help={t("openAiRelay.baseUrlHint")}>
            {control => (
              <Input
                {...control}
                ref={baseUrlField}
                data-testid="image-generation-relay-base-url"
                placeholder="https://api.example.com/v1"
                spellCheck={false}
                value={form.baseUrl}
                onChange={event => change({ baseUrl: event.target.value })}
              />
            )}
          </Field>
          <Field {...faultOf("model")} label={t("openAiRelay.model")} help={t("openAiRelay.modelHint")}>
            {control => (
              <Input
                {...control}
                data-testid="image-generation-relay-model"
                placeholder="gpt-image-2"
                spellCheck={false}
                value={form.model}
                onChange={event => change({ model: event.target.value })}
              />
            )}
          </Field>
        </div>
        <RelayKeyField imageSettings={imageSettings} />
      </div>
      <Field
        {...faultOf("timeout")}
        label={t("timeout")}
        className="grid grid-cols-[1fr_auto] items-center gap-x-4 px-3.5 py-2 [&>label]:mb-0 [&>label]:text-[14px] [&>p]:col-span-2"
      >
        {control => (
          <Input
            {...control}
            data-testid="image-generation-timeout"
            type="number"
            min={1000}
            step={1000}
            className="w-32!"
            value={form.timeout}
            onChange={event => change({ timeout: event.target.value })}
          />
        )}
      </Field>
    </Section>
  )
}
