import { RefreshCw } from "lucide-react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { noSkillBundle } from "../../../common/host/skills.ts"
import { describeAppError } from "../../core/errors.ts"
import { useSkillsStore } from "../../core/stores/skills.ts"
import { Row } from "../../ui/section.tsx"
import { FixedWidthButton } from "./fixed-width-button.tsx"

/** Updates the skills that ship with Tessro. */
export function BuiltinSkillsRow() {
  const { t } = useTranslation("settings", { keyPrefix: "updates" })
  const isUpdating = useSkillsStore(skills => skills.skillUpdateApplying)

  const fail = (reason: string) => {
    const text = reason === noSkillBundle ? t("noSkillBundle") : reason
    toast.error([t("builtinSkillsUpdateFailed"), text].filter(Boolean).join(": "))
  }
  const update = async () => {
    try {
      const { updated, failed } = await useSkillsStore.getState().applyPreinstalledUpdatesFromGitHub()
      const [count, failures] = [updated.length, failed.length]
      if (count && failures) toast.warning(t("builtinSkillsPartial", { updated: count, failed: failures }))
      else if (count) toast.success(t("builtinSkillsUpdated", { count }))
      else if (failures) fail(failed[0]!.reason)
      else toast.success(t("builtinSkillsUpToDate"))
    } catch (error) {
      fail(describeAppError(error))
    }
  }

  return (
    <Row label={t("builtinSkills")} description={t("builtinSkillsDesc")}>
      {() => (
        <FixedWidthButton
          icon={RefreshCw}
          isWorking={isUpdating}
          work={t("updatingBuiltinSkills")}
          onClick={update}
        >
          {t("updateBuiltinSkills")}
        </FixedWidthButton>
      )}
    </Row>
  )
}
