import { getBrantlixSkillsDir } from "../../../gateway/config/paths.ts"
import { finishInterruptedInstalls } from "../install-skill.ts"
import { installBuiltinSkills } from "./builtin-skills.ts"
import { installPreinstalledSkills } from "./preinstalled-skills.ts"
import { trimBundledSkillsAndConfigs } from "./trim-gateway-skills.ts"

/** What is put in order at every start. Nothing of it fails: the log tells what went wrong. */
export async function prepareShippedSkills(): Promise<void> {
  // A skill that waits for its place looks as if it weren't installed.
  await finishInterruptedInstalls(getBrantlixSkillsDir())
  await Promise.all([trimBundledSkillsAndConfigs(), installBuiltinSkills(), installPreinstalledSkills()])
}
