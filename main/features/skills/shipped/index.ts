import { requireResponsiveDrive } from "../../../core/files/network-drives.ts"
import { getBrantlixSkillsDir } from "../../../gateway/config/paths.ts"
import { finishInterruptedInstalls } from "../install-skill.ts"
import { installBuiltinSkills } from "./builtin-skills.ts"
import { installPreinstalledSkills } from "./preinstalled-skills.ts"
import { trimBundledSkillsAndConfigs } from "./trim-gateway-skills.ts"

/**
 * Prepares the skills that ship with Tessro and with the gateway, at every start. Rejects only if the folder for skills
 * is on a network drive that doesn't respond: other errors are logged.
 */
export async function prepareShippedSkills(): Promise<void> {
  // On a network drive that doesn't respond, each access would block a thread, and Tessro couldn't even quit.
  await requireResponsiveDrive(getBrantlixSkillsDir())
  // Until this is done, a skill whose replacement was interrupted looks as if it weren't installed.
  await finishInterruptedInstalls(getBrantlixSkillsDir())
  await Promise.all([trimBundledSkillsAndConfigs(), installBuiltinSkills(), installPreinstalledSkills()])
}
