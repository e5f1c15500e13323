import type { ToolContext } from "../../tools/tool.ts"
import { requestApproval } from "./approvals.ts"
import { skillsOf } from "./find-skills.ts"
import { prepareChange } from "./prepare-change.ts"
import type { WorkshopInput } from "./workshop-input.ts"

/** Changes a skill once this is approved. */
export async function changeSkill(input: WorkshopInput, context: ToolContext): Promise<string> {
  const { title } = prepareChange(input)
  if (!(await requestApproval(title, context))) throw new Error("This was not allowed. Nothing was changed.")
  // Prepared again, since the approval may have taken minutes.
  const { make, folder } = prepareChange(input)
  const done = await make()
  if (input.action !== "apply" || skillsOf(context.run).some(skill => skill.folder === folder)) return done
  return `${done} It is not in use: it is switched off, or another skill with its key comes first.`
}
