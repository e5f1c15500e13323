/*
 * Lets the user pick a provider and type a model id for an agent. The state, the checks and the
 * saving live in `useModelForm`, and this component connects them to the fields and buttons. Ways
 * to leave the dialog without saving pass through a check for unsaved changes, which can put a
 * second dialog on top.
 */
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
  // The hook also gets `onClose`, so the form can close the dialog itself.
  const form = useModelForm(agent, onClose)
  // The check counts only while the dialog is open. `leave` replaces `onClose` for the cancel
  // button and the dialog's own closing, and `confirmDialog` has to be rendered below for the
  // question to appear.
  const [leave, confirmDialog] = useUnsavedChanges(open && form.hasUnsavedChanges, form.close)
  const { fields, chosenProvider, modelRef } = form
  // The values are runtime keys, as `fields.providerKey` is one too. With providers `a` and `b`
  // and a model in use from `c`, the list holds the placeholder, `a`, `b` and finally `c`. Without
  // that last entry, the select would have no option for its value.
  const options = [
    { value: "", label: t("settingsDialog.modelProviderPlaceholder") },
    ...form.providers.map(({ runtimeProviderKey, label }) => ({ value: runtimeProviderKey, label })),
  ]
  // The provider of the model in use may have no account any more.
  if (fields.providerKey && !chosenProvider)
    options.push({ value: fields.providerKey, label: fields.providerKey })
  // In both fields, `help` follows the spread of `faultOf` and so takes precedence over a `help`
  // from there. The placeholder of the model is chosen with `||`, so an empty text is skipped just
  // like a missing one. The button for the default model stands apart on the left and is disabled
  // during a save.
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
              disabled={form.isSaving || !form.canUseDefault}
              onClick={form.chooseDefault}
            >
              {t("settingsDialog.useDefaultModel")}
            </Button>
            <Button variant="outline" onClick={leave}>
              {t("common:actions.cancel")}
            </Button>
            <Button busy={form.isSaving} disabled={!form.canSave} onClick={form.save}>
              {t("common:actions.save")}
            </Button>
          </>
        }
      >
        <form
          noValidate
          className="flex flex-col gap-4"
          onSubmit={event => {
            // Without this, the browser would submit the form itself and load the page anew.
            event.preventDefault()
            // Serves the Enter key, since the save button is in the footer and calls `save`
            // directly. The form has no submit button, and browsers then submit on Enter only
            // while there is a single text field.
            form.save()
          }}
        >
          <Field
            {...form.faultOf("provider")}
            label={t("settingsDialog.modelProviderLabel")}
            help={form.hasNoChoice && t("settingsDialog.modelProviderEmpty")}
          >
            {control => (
              <Select
                {...control}
                options={options}
                value={fields.providerKey}
                onChange={form.chooseProvider}
              />
            )}
          </Field>
          <Field
            {...form.faultOf("model")}
            label={t("settingsDialog.modelIdLabel")}
            // A non-breaking space keeps the line when it is empty, so that the layout doesn't shift while somebody
            // types.
            help={modelRef ? `${t("settingsDialog.modelPreview")}: ${modelRef}` : "\u00a0"}
          >
            {control => (
              <Input
                {...control}
                placeholder={
                  chosenProvider?.modelIdPlaceholder ||
                  chosenProvider?.configuredModelId ||
                  t("settingsDialog.modelIdPlaceholder")
                }
                value={fields.modelId}
                onChange={event => form.typeModelId(event.target.value)}
              />
            )}
          </Field>
        </form>
      </Dialog>
      {confirmDialog}
    </>
  )
}
