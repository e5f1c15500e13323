import { AccountFields } from "./account-fields.tsx"
import { AuthModeChoice } from "./auth-mode-choice.tsx"
import type { FieldsProps } from "./name-and-url-fields.tsx"
import { ProviderSignIn } from "./provider-sign-in.tsx"
import { SaveFailure } from "./save-failure.tsx"
import type { Subject } from "./subject.ts"

interface AccountStepProps extends FieldsProps {
  /** Links the form to its submit button, which is outside of it. */
  formId: string
  onChoose: (subject: Subject) => void
  onSignedIn: () => void
}

/**
 * Whether the step shows the form. A sign-in creates the account without it, and the fields can be edited afterwards.
 */
export const hasFields = ({ kind, account }: Subject) => kind !== "signIn" || account !== undefined

/** The second step of the dialog, and the only one when an account is edited. */
export function AccountStep({ formId, subject, form, onChoose, onSignedIn }: AccountStepProps) {
  return (
    <>
      <AuthModeChoice subject={subject} onChoose={onChoose} />
      {hasFields(subject) && (
        <form
          id={formId}
          noValidate
          className="flex flex-col gap-3.5"
          onSubmit={event => {
            event.preventDefault()
            form.submit()
          }}
        >
          <AccountFields subject={subject} form={form} />
        </form>
      )}
      {subject.kind === "signIn" && <ProviderSignIn subject={subject} onSignedIn={onSignedIn} />}
      {form.failure && <SaveFailure isNew={!subject.account} reason={form.failure} />}
    </>
  )
}
