import { useTranslation } from "react-i18next"
import type { AgentRecord } from "../../../../common/host/agents.ts"
import { messageText } from "../../../core/translate-message.ts"

/** Returns the model's name, and a suffix that says if the agent inherits the model. */
export function useModelName({ modelDisplay, inheritedModel }: AgentRecord) {
  const { t } = useTranslation("agents")
  return { model: messageText(modelDisplay), suffix: inheritedModel ? ` (${t("inherited")})` : "" }
}
