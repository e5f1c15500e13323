import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { errorMessage } from "../../core/errors.ts"
import type knowledge from "../../locales/en/knowledge.json"

const systemErrors: Record<string, string> = {
  EACCES: "notAllowed",
  EPERM: "notAllowed",
  EROFS: "notAllowed",
  ENOENT: "notFound",
  ENOSPC: "diskFull",
}

type Failure = Extract<keyof typeof knowledge.toast, `${string}Failed`>

/** Returns a function that runs an action, shows an error if it fails, and returns whether it succeeded. */
export function useRunAction() {
  const { t } = useTranslation("knowledge")
  return async (failure: Failure, action: () => Promise<unknown>): Promise<boolean> => {
    try {
      await action()
      return true
    } catch (error) {
      const message = errorMessage(error)
      const sentences: Partial<Record<string, string>> = t("errors", { returnObjects: true })
      const code = systemErrors[message.split(":")[0]!] ?? message
      toast.error(t(`toast.${failure}`, { message: sentences[code] ?? message }))
      return false
    }
  }
}
