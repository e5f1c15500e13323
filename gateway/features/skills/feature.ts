import type { Feature } from "../feature.ts"
import { chosenSkill, listSkills, skillEnvironment } from "./instructions.ts"
import { skillWorkshop } from "./workshop.ts"

/** Imported on demand: every command loads this file, but only the running gateway needs the rest. */
const methods = () => import("./methods.ts")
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
  promptAddition: chosenSkill,
  environment: skillEnvironment,
}
