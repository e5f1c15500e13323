import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { defaultAccountId, isCanonicalAccountId, isWeChatChannel } from "../../../../common/channel-types.ts"
import { useFormErrors } from "../../../ui/use-form-errors.ts"
import type { ChannelForm } from "./channel-form.ts"

/** The account's id: typed by the user, the stored one, or derived from its agent. */
export function useAccountId(form: ChannelForm) {
  const { t } = useTranslation("channels", { keyPrefix: "account" })
  const [typed, setTyped] = useState(form.accountId ?? "")
  const isEditable = Boolean(form.allowEditAccountId)
  const accountId = isEditable ? typed.trim() : givenId(form)

  const findProblem = (id: string) => {
    if (!id) return t("invalidId")
    if (!isCanonicalAccountId(id)) return t("invalidCanonicalId")
    return form.existingAccountIds?.includes(id) && t("accountIdExists", { accountId: id })
  }
  const faults = useFormErrors({ id: isEditable && findProblem(typed.trim()) })
  return {
    accountId,
    isEditable,
    typed,
    fault: faults.of("id"),
    change: (text: string) => setTyped(text),
    /** Returns whether the id is valid, and otherwise shows the reason. */
    check: () => {
      const problem = faults.find()
      if (problem) toast.error(problem)
      return !problem
    },
  }
}

export type AccountIdField = ReturnType<typeof useAccountId>

function givenId({ channelType, accountId, agentId }: ChannelForm): string | undefined {
  // WeChat's login returns the account's id.
  if (accountId || isWeChatChannel(channelType)) return accountId
  return agentId === "main" ? defaultAccountId : agentId
}
