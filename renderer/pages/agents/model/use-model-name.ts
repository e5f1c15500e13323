import { useTranslation } from "react-i18next"
import type { AgentRecord } from "../../../../common/host/agents.ts"
import { translateMessage } from "../../../core/translate-message.ts"

/** Returns the model's name, and a suffix that says if the agent inherits the model. */
export function useModelName({ modelDisplay, inheritedModel }: AgentRecord) {
  const { t } = useTranslation("agents")
  return { model: translateMessage(modelDisplay), suffix: inheritedModel ? ` (${t("inherited")})` : "" }
}
