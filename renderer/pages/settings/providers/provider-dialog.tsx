import { useEffect, useId, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { ProviderAccount } from "../../../../common/provider-account.ts"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { Button } from "../../../ui/button.tsx"
import { Dialog } from "../../../ui/dialog.tsx"
import { LinkButton } from "../../../ui/link-button.tsx"
import { AccountStep, hasFields } from "./account-step.tsx"
import { customVendor, newSubjectOf, type Subject, subjectOf } from "./subject.ts"
import { useAccountForm } from "./use-account-form.ts"
import { VendorList } from "./vendor-list.tsx"

interface ProviderDialogProps {
  open: boolean
  /** Undefined to add a new account. */
  account?: ProviderAccount
  onClose: () => void
}

export function ProviderDialog({ open, account, onClose }: ProviderDialogProps) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders" })
  const [isChoosing, setChoosing] = useState(!account)
  const [subject, setSubject] = useState(() =>
    account ? subjectOf(account, useProvidersStore.getState().vendors) : newSubjectOf(customVendor, "custom"),
  )
  const isNew = !subject.account
  const finish = () => {
    toast.success(t(isNew ? "toast.added" : "toast.updated"))
    onClose()
  }
  const form = useAccountForm(subject, finish)
  const formId = useId()

  const content = useRef<HTMLDivElement>(null)
  const focusFirst = () => content.current?.querySelector<HTMLElement>("input, button")?.focus()
  // Moves the focus to the new step, since the element that had it is gone. The dialog itself sets the first focus.
  const focusedStep = useRef(isChoosing)
  useEffect(() => {
    if (focusedStep.current !== isChoosing) focusFirst()
    focusedStep.current = isChoosing
  })

  const choose = (chosen: Subject) => {
    form.leave()
    setSubject(chosen)
    setChoosing(false)
  }
  const goBack = () => {
    form.leave()
    setChoosing(true)
  }
  const close = () => {
    if (form.phase === "saving") return
    form.leave()
    onClose()
  }
  const saves = !isNew || form.test.check?.valid === false
  const vendorName = subject.kind === "custom" ? t("custom") : subject.vendor.name

  return (
    <Dialog
      open={open}
      onClose={close}
      ignoresOutsideClick={!isChoosing}
      title={isChoosing || isNew ? t("dialog.title") : subject.account?.label}
      description={
        isChoosing ? (
          t("dialog.desc")
        ) : (
          <>
            {vendorName}
            {!account && (
              <LinkButton className="ml-2.5" onClick={goBack}>
                {t("dialog.change")}
              </LinkButton>
            )}
          </>
        )
      }
      initialFocus={focusFirst}
      footer={
        <>
          <Button variant="outline" onClick={close}>
            {t("dialog.cancel")}
          </Button>
          {!isChoosing && hasFields(subject) && (
            <Button type="submit" form={formId} busy={form.phase !== null}>
              {t(saves ? "dialog.save" : "dialog.add")}
            </Button>
          )}
        </>
      }
    >
      <div ref={content} className="flex flex-col gap-3.5">
        {isChoosing ? (
          <VendorList onChoose={choose} />
        ) : (
          <AccountStep formId={formId} subject={subject} form={form} onChoose={choose} onSignedIn={finish} />
        )}
      </div>
    </Dialog>
  )
}
