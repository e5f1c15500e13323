/*
 * Rules that clear misplaced keys out of the configuration and switch on `commands.restart`, each
 * reporting only when it acts.
 */
import { isPlainObject } from "../../../common/plain-object.ts"
import { setAt, valueAt } from "../config/object-path.ts"
import { writePrivateConfig } from "../config/private-config.ts"
import type { Rule } from "./rule.ts"

export const movePrivateKeys: Rule = async (config, say) => {
  if (await writePrivateConfig(config)) {
    say("Moved Tessro private config extensions to tessro-private-config.json")
  }
}

export const removeSkillSwitches: Rule = ({ skills }, say) => {
  if (!isPlainObject(skills)) return
  // Only these two keys directly in `skills` are removed; its other contents stay.
  for (const key of ["enabled", "disabled"]) {
    if (!(key in skills)) continue
    delete skills[key]
    say(`Removing misplaced key "skills.${key}" from brantlix.json`)
  }
}

export const enableRestart: Rule = (config, say) => {
  // Anything but `true` is overwritten, even an explicit `false`.
  if (valueAt(config, "commands.restart") === true) return
  setAt(config, "commands.restart", true)
  say("Enabling commands.restart for graceful reload support")
}
