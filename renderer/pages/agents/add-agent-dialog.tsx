/*
 * Asks for the name of a new agent and whether it inherits the workspace, then creates it through
 * the agents store. The form's state lives here and outlasts a closed dialog, so closing has to
 * clear it. While an agent is being created, the dialog can be neither closed nor submitted again.
 */
import { type FormEvent, useId, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { errorMessage } from "../../core/errors.ts"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { Button } from "../../ui/button.tsx"
import { Dialog } from "../../ui/dialog.tsx"
import { Field } from "../../ui/field.tsx"
import { Input } from "../../ui/input.tsx"
import { Row } from "../../ui/section.tsx"
import { Switch } from "../../ui/switch.tsx"
import { WorkingButton } from "../../ui/working-button.tsx"

/**
 * Serves as the first state and for every reset, so it must not be mutated. The fields copy the
 * form with a spread instead.
 */
const emptyForm = { name: "", inheritWorkspace: false }

export function AddAgentDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useTranslation(["agents", "common"])
  const [form, setForm] = useState(emptyForm)
  const [isSaving, setSaving] = useState(false)
  // Links the submit button to the form by id, because the button sits in the footer, outside the
  // form element.
  const formId = useId()
  // The input keeps what was typed, while checks and saving use the trimmed name: ` helper ` is
  // created as `helper`, and spaces alone count as no name.
  const name = form.name.trim()

  // Used by the cancel button, by the dialog's own closing and after success, so that the next
  // opening starts empty.
  const close = () => {
    setForm(emptyForm)
    onClose()
  }
  const save = async (event: FormEvent) => {
    event.preventDefault()
    // Enter can submit the form too, so the conditions are checked here and not just on the
    // button.
    if (!name || isSaving) return
    setSaving(true)
    try {
      // If this rejects, `close` is skipped, and the input stays for another attempt.
      await useAgentsStore.getState().createAgent(name, { inheritWorkspace: form.inheritWorkspace })
      toast.success(t("toast.agentCreated"))
      close()
    } catch (error) {
      toast.error(t("toast.agentCreateFailed", { error: errorMessage(error) }))
    }
    // Reached after success and failure alike, since the catch block handles the error and doesn't
    // throw.
    setSaving(false)
  }

  // `isSaving || close()` ignores attempts to close the dialog during a save. The cancel button is
  // disabled for the same time.
  return (
    <Dialog
      open={open}
      onClose={() => isSaving || close()}
      ignoresOutsideClick
      title={t("createDialog.title")}
      description={t("createDialog.description")}
      data-testid="add-agent-dialog"
      footer={
        <>
          <Button variant="outline" disabled={isSaving} onClick={close}>
            {t("common:actions.cancel")}
          </Button>
          <WorkingButton type="submit" form={formId} disabled={!name} work={isSaving && t("creating")}>
            {t("common:actions.save")}
          </WorkingButton>
        </>
      }
    >
      <form id={formId} noValidate onSubmit={save} className="flex flex-col gap-4">
        <Field label={t("createDialog.nameLabel")}>
          {control => (
            <Input
              {...control}
              aria-required
              placeholder={t("createDialog.namePlaceholder")}
              value={form.name}
              onChange={event => setForm({ ...form, name: event.target.value })}
            />
          )}
        </Field>
        <div className="rounded-xl border border-line">
          <Row
            label={t("createDialog.inheritWorkspaceLabel")}
            description={t("createDialog.inheritWorkspaceDescription")}
          >
            {labelId => (
              <Switch
                aria-labelledby={labelId}
                checked={form.inheritWorkspace}
                onChange={inheritWorkspace => setForm({ ...form, inheritWorkspace })}
              />
            )}
          </Row>
        </div>
      </form>
    </Dialog>
  )
}
