import i18next from "i18next"
import { toast } from "sonner"
import type { MarketplaceSkill } from "../../../common/host/skills.ts"
import type { SkillRecord } from "../../../common/skill-record.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { useSkillsStore } from "../../core/stores/skills.ts"
import { translateMessage } from "../../core/translate-message.ts"
import { knownProblem } from "./problem-text.ts"

/** The actions for skills. Each shows the user its result or its error, and never rejects. */

const knownProblemMs = 10_000

const text = i18next.getFixedT(null, "skills", "toast")

export async function toggleSkill({ id }: SkillRecord, enabled: boolean): Promise<void> {
  const { enableSkill, disableSkill } = useSkillsStore.getState()
  try {
    await (enabled ? enableSkill : disableSkill)(id)
    toast.success(text(enabled ? "enabled" : "disabled"))
  } catch (error) {
    toast.error(errorMessage(error))
  }
}

export async function installSkill({ slug, version }: MarketplaceSkill): Promise<void> {
  try {
    await useSkillsStore.getState().installSkill(slug, version)
    toast.success(text("installed"))
  } catch (error) {
    const message = errorMessage(error)
    const known = knownProblem(message)
    if (known) toast.error(known, { duration: knownProblemMs })
    else toast.error(`${text("failedInstall")}: ${message}`)
  }
}

export async function uninstallSkill({ slug, baseDir }: SkillRecord): Promise<void> {
  try {
    await useSkillsStore.getState().uninstallSkill(slug, baseDir)
    toast.success(text("uninstalled"))
  } catch (error) {
    toast.error(`${text("failedUninstall")}: ${errorMessage(error)}`)
  }
}

export async function openSkillFolder({ id, slug, baseDir }: SkillRecord): Promise<void> {
  try {
    const response = await hostApi.skills.fennoryOpenSkillPath({ skillKey: id, slug, baseDir })
    if (!response.success) throw new Error(response.error || "Failed to open folder")
  } catch (error) {
    toast.error(`${text("failedOpenActualFolder")}: ${translateMessage(errorMessage(error))}`)
  }
}

/** Opens the folder of the user's skills. */
export async function openSkillsFolder(): Promise<void> {
  try {
    const path = await hostApi.brantlix.getSkillsDir()
    if (!path) throw new Error("Skills directory not available")
    const problem = await hostApi.shell.openPath(path)
    if (/no such file|not found|failed to open/i.test(problem)) toast.error(text("failedFolderNotFound"))
    else if (problem) throw new Error(problem)
  } catch (error) {
    toast.error(`${text("failedOpenFolder")}: ${translateMessage(errorMessage(error))}`)
  }
}
