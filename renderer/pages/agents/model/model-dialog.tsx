import { useTranslation } from "react-i18next"
import type { AgentRecord } from "../../../../common/host/agents.ts"
import { Button } from "../../../ui/button.tsx"
import { Dialog } from "../../../ui/dialog.tsx"
import { Field } from "../../../ui/field.tsx"
import { Input } from "../../../ui/input.tsx"
import { Select } from "../../../ui/select.tsx"
import { useUnsavedChanges } from "../../../ui/use-unsaved-changes.tsx"
import { useModelForm } from "./use-model-form.ts"

interface ModelDialogProps {
  agent: AgentRecord | undefined
  open: boolean
  onClose: () => void
}

/** Sets an agent's own model, or returns the agent to the default model. */
export function ModelDialog({ agent, open, onClose }: ModelDialogProps) {
  const { t } = useTranslation(["agents", "common"])
  const model = useModelForm(agent, onClose)
  const [leave, confirmDialog] = useUnsavedChanges(open && model.hasUnsavedChanges, model.close)
  const { fields, chosen, modelRef } = model
  const options = [
    { value: "", label: t("settingsDialog.modelProviderPlaceholder") },
    ...model.choices.map(({ runtimeProviderKey, label }) => ({ value: runtimeProviderKey, label })),
  ]
  // The provider of the model in use may have no account any more.
  if (fields.providerKey && !chosen) options.push({ value: fields.providerKey, label: fields.providerKey })
  return (
    <>
      <Dialog
        open={open}
        onClose={leave}
        width="sm"
        title={t("settingsDialog.modelLabel")}
        description={t("settingsDialog.modelOverrideDescription")}
        data-testid="agent-model-dialog"
        footer={
          <>
            <Button
              variant="ghost"
              className="mr-auto -ml-3"
              disabled={model.isSaving || !model.canUseDefault}
              onClick={model.useDefault}
            >
              {t("settingsDialog.useDefaultModel")}
            </Button>
            <Button variant="outline" onClick={leave}>
              {t("common:actions.cancel")}
            </Button>
            <Button busy={model.isSaving} disabled={!model.canSave} onClick={model.save}>
              {t("common:actions.save")}
            </Button>
          </>
        }
      >
        <form
          noValidate
          className="flex flex-col gap-4"
          onSubmit={event => {
            event.preventDefault()
            model.save()
          }}
        >
          <Field
            {...model.faultOf("provider")}
            label={t("settingsDialog.modelProviderLabel")}
            help={model.hasNoChoice && t("settingsDialog.modelProviderEmpty")}
          >
            {control => (
              <Select
                {...control}
                options={options}
                value={fields.providerKey}
                onChange={model.chooseProvider}
              />
            )}
          </Field>
          <Field
            {...model.faultOf("model")}
            label={t("settingsDialog.modelIdLabel")}
            // A non-breaking space keeps the line when it is empty, so that the layout doesn't shift while somebody
            // types.
            help={modelRef ? `${t("settingsDialog.modelPreview")}: ${modelRef}` : "\u00a0"}
          >
            {control => (
              <Input
                {...control}
                placeholder={
                  chosen?.modelIdPlaceholder ||
                  chosen?.configuredModelId ||
                  t("settingsDialog.modelIdPlaceholder")
                }
                value={fields.modelId}
                onChange={event => model.typeModelId(event.target.value)}
              />
            )}
          </Field>
        </form>
      </Dialog>
      {confirmDialog}
    </>
  )
}
