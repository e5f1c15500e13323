import { useTranslation } from "react-i18next"
import type { AgentRecord } from "../../../../common/host/agents.ts"
import { messageText } from "../../../core/translate-message.ts"

/** The model, and after it whether it is the agent's own. */
export function useModelName({ modelDisplay, inheritedModel }: AgentRecord) {
  const { t } = useTranslation("agents")
  return { model: messageText(modelDisplay), suffix: inheritedModel ? ` (${t("inherited")})` : "" }
}
