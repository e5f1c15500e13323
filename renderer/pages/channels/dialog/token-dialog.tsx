import { useId } from "react"
import { useTranslation } from "react-i18next"
import { useUnsavedChanges } from "../../../ui/use-unsaved-changes.tsx"
import { WorkingButton } from "../../../ui/working-button.tsx"
import { metaOf } from "../catalog.ts"
import { AccountIdInput } from "./account-id-input.tsx"
import type { FormDialogProps } from "./channel-form.ts"
import { CheckCallout } from "./check-callout.tsx"
import { ConfigField } from "./config-field.tsx"
import { FormFrame } from "./form-frame.tsx"
import { HowToConnect } from "./how-to-connect.tsx"
import { useTokenForm } from "./use-token-form.ts"

/** Skips the account's id, which is filled in already: a token pasted there would be readable on the screen. */
const focusCredentials = (panel: HTMLElement) =>
  panel.querySelector<HTMLElement>("input[aria-required=true]")?.focus()

/** Connects messengers that accept a bot by its credentials. */
export function TokenDialog({ open, form, ...rest }: FormDialogProps) {
  const { t } = useTranslation("channels", { keyPrefix: "dialog" })
  const token = useTokenForm({ open, form, ...rest })
  const [leave, confirmDialog] = useUnsavedChanges(open && token.isChanged, rest.onClose)
  const formId = useId()
  return (
    <>
      <FormFrame
        open={open}
        form={form}
        onClose={leave}
        initialFocus={form.allowEditAccountId ? focusCredentials : undefined}
        footer={
          <>
            {token.canValidate && (
              <WorkingButton
                variant="outline"
                work={token.work === "validating" && t("validating")}
                onClick={() => token.work || token.validate()}
              >
                {t("validateConfig")}
              </WorkingButton>
            )}
            <WorkingButton
              type="submit"
              form={formId}
              disabled={!token.isComplete}
              work={token.work === "saving" && t("validatingAndSaving")}
            >
              {t(form.initialConfigValues ? "updateAndReconnect" : "saveAndConnect")}
            </WorkingButton>
          </>
        }
      >
        <form
          id={formId}
          noValidate
          className="space-y-4"
          onSubmit={event => {
            event.preventDefault()
            token.save()
          }}
        >
          <HowToConnect channelType={form.channelType} />
          <AccountIdInput field={token.account} />
          {metaOf(form.channelType).configFields.map(field => (
            <ConfigField
              key={field.key}
              channelType={form.channelType}
              field={field}
              value={token.values[field.key] ?? ""}
              onChange={value => token.change({ [field.key]: value })}
            />
          ))}
          {token.result && <CheckCallout {...token.result} />}
        </form>
      </FormFrame>
      {confirmDialog}
    </>
  )
}
