import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { defaultAccountId, isCanonicalAccountId, isWeChatChannel } from "../../../../common/channel-types.ts"
import { useFormErrors } from "../../../ui/use-form-errors.ts"
import type { ChannelForm } from "./channel-form.ts"

/** Under which name an account is kept: the user's, the stored one, or one after its agent. */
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
    /** Tells the user what is wrong with it. */
    check: () => {
      const problem = faults.find()
      if (problem) toast.error(problem)
      return !problem
    },
  }
}

export type AccountIdField = ReturnType<typeof useAccountId>

function givenId({ channelType, accountId, agentId }: ChannelForm): string | undefined {
  // WeChat tells with the login whose account it is.
  if (accountId || isWeChatChannel(channelType)) return accountId
  return agentId === "main" ? defaultAccountId : agentId
}
