import { useTranslation } from "react-i18next"
import { Button } from "../../../ui/button.tsx"
import { Field } from "../../../ui/field.tsx"
import { Input } from "../../../ui/input.tsx"
import type { AgentName } from "./use-agent-name.ts"

export function AgentNameField({ name, readOnly }: { name: AgentName; readOnly: boolean }) {
  const { t } = useTranslation(["agents", "common"])
  return (
    <Field label={t("settingsDialog.nameLabel")}>
      {control => (
        <form
          noValidate
          className="flex gap-2"
          onSubmit={event => {
            event.preventDefault()
            name.save()
          }}
        >
          <Input
            {...control}
            aria-required={!readOnly}
            readOnly={readOnly}
            value={name.text}
            onChange={event => name.change(event.target.value)}
          />
          {!readOnly && (
            <Button type="submit" variant="outline" busy={name.isSaving} disabled={!name.canSave}>
              {t("common:actions.save")}
            </Button>
          )}
        </form>
      )}
    </Field>
  )
}
