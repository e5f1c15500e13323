import { defineTool } from "../../tools/tool.ts"
import { workshopInput } from "./workshop-input.ts"

export const skillWorkshop = defineTool({
  name: "skill_workshop",
  description:
    'Changes the skills that all agents have. "apply" writes a skill: `content` is its whole SKILL.md, `files` ' +
    "are others beside it, and what you leave out stays as it is. Nobody is asked before that, so do it only when " +
    'the user wants it. "quarantine" takes a skill out of use, and "reject" deletes one that was taken out: the user ' +
    "is asked before these two.",
  input: workshopInput,
  kind: "other",
  title: ({ action, skill }) => `${action} ${skill}`,
  // Only the ACP chat shows the question to the user.
  origins: ["acp"],
  run: async (input, context) => (await import("./change-skill.ts")).changeSkill(input, context),
})
