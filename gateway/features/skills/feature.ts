import type { Feature } from "../feature.ts"
import { chosenSkillInstruction, listSkills, skillEnvironment } from "./skill-instructions.ts"
import { skillWorkshop } from "./skill-workshop.ts"

/** Imported on demand: every command loads this file, but only the running gateway needs the rest. */
const methods = () => import("./skill-methods.ts")
const approvals = () => import("./approvals.ts")

export const skills: Feature = {
  name: "skills",
  methods: {
    "skills.status": async () => (await methods()).skillStatus(),
    "skills.update": async params => (await methods()).updateSkill(params),
    "plugin.approval.resolve": async params => (await approvals()).resolveApproval(params),
  },
  tools: [skillWorkshop],
  instructions: listSkills,
  promptAddition: chosenSkillInstruction,
  environment: skillEnvironment,
}
