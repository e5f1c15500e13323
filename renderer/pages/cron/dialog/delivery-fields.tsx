import { useTranslation } from "react-i18next"
import { Field } from "../../../ui/field.tsx"
import { Select } from "../../../ui/select.tsx"
import type { FieldError } from "../../../ui/use-form-errors.ts"
import { getAccountDisplayName, getChannelDisplayName } from "../../channels/channel-names.ts"
import type { DeliveryChoice } from "./delivery-choice.ts"
import type { TaskForm } from "./task-form.ts"
import { useTargets } from "./use-targets.ts"
import type { FaultOf } from "./use-task-form.ts"

interface DeliveryFieldsProps {
  delivery: TaskForm["delivery"]
  choice: DeliveryChoice
  faultOf: FaultOf
  onChange: (fields: Partial<TaskForm["delivery"]>) => void
}

/** The fields for the messenger, its account and the recipient. */
export function DeliveryFields({ delivery, choice, faultOf, onChange }: DeliveryFieldsProps) {
  const { t } = useTranslation("cron", { keyPrefix: "dialog" })
  const { options, channelType, channel, accountId } = choice
  const name = getChannelDisplayName(channelType)
  const channelFault = faultOf("channel")
  const isUnsupported = channelType !== "" && !channel
  const channelOptions = options.map(option => ({
    value: option.channelType,
    label: getChannelDisplayName(option.channelType),
    disabled: false,
  }))
  if (isUnsupported) {
    channelOptions.push({
      value: channelType,
      label: `${name} (${t("channelUnsupportedTag")})`,
      disabled: true,
    })
  }
  const defaultAccount = channel?.accounts.find(account => account.accountId === channel.defaultAccountId)
  const hint = channel
    ? t("deliveryDefaultAccountHint", {
        account: defaultAccount ? getAccountDisplayName(defaultAccount) : channel.defaultAccountId,
      })
    : t("noChannels")

  return (
    <div className="mt-4 grid grid-cols-3 gap-4">
      <Field
        label={t("deliveryChannel")}
        id={channelFault.id}
        // This error means that there is no channel to choose, and the hint says what to do about it.
        error={
          isUnsupported ? t("deliveryChannelUnsupported", { channel: name }) : channelFault.error && hint
        }
        help={(channel || !options.length) && hint}
      >
        {control => (
          <Select
            {...control}
            placeholder={t("selectChannel")}
            disabled={!channelOptions.length}
            options={channelOptions}
            value={channelType}
            onChange={chosen => onChange({ channel: chosen, accountId: "", to: "" })}
          />
        )}
      </Field>
      {channel && channel.accounts.length > 0 && (
        <Field label={t("deliveryAccount")} help={t("deliveryAccountDesc")}>
          {control => (
            <Select
              {...control}
              placeholder={t("selectDeliveryAccount")}
              options={channel.accounts.map(account => ({
                value: account.accountId,
                label: getAccountDisplayName(account),
              }))}
              value={accountId}
              onChange={chosen => onChange({ accountId: chosen, to: "" })}
            />
          )}
        </Field>
      )}
      <TargetField
        choice={choice}
        target={delivery.to}
        fault={faultOf("target")}
        onChange={to => onChange({ to })}
      />
    </div>
  )
}

interface TargetFieldProps {
  choice: DeliveryChoice
  target: string
  fault: FieldError
  onChange: (target: string) => void
}

function TargetField({ choice, target, fault, onChange }: TargetFieldProps) {
  const { t } = useTranslation("cron", { keyPrefix: "dialog" })
  const { targets, isLoading } = useTargets(choice)
  const options = targets.map(({ value, label }) => ({ value, label }))
  // The stored recipient can be missing in the list that the messenger returns.
  if (target && !options.some(({ value }) => value === target)) {
    options.unshift({ value: target, label: `${t("currentTarget")} (${target})` })
  }
  const help = options.length
    ? t("deliveryTargetDescAuto")
    : t("noDeliveryTargets", { channel: getChannelDisplayName(choice.channelType) })
  return (
    <Field
      id={fault.id}
      label={t("deliveryTarget")}
      error={fault.error && (options.length || isLoading ? fault.error : help)}
      help={choice.channelType && !isLoading && help}
    >
      {control => (
        <Select
          {...control}
          placeholder={t(isLoading ? "loadingTargets" : "selectDeliveryTarget")}
          busy={isLoading}
          disabled={!options.length}
          options={options}
          value={target}
          onChange={onChange}
        />
      )}
    </Field>
  )
}
