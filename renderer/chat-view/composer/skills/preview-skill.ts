import i18next from "i18next"
import { toast } from "sonner"
import { showFile } from "../../../files/show-file.ts"
import { findSkills } from "./composer-skills.ts"

/** Shows the text of the skill that a token names. */
export async function previewSkill(name: string): Promise<void> {
  const [skill] = await findSkills([name])
  if (skill) showFile(skill.manifestPath)
  else toast.error(i18next.t("chat:composer.skillPreviewNotFound"))
}
