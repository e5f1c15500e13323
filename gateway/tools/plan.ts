import { z } from "zod"
import { defineTool } from "./tool.ts"

export const plan = defineTool({
  name: "plan",
  description:
    "Shows the steps of a longer task to a user who follows your work. Send the whole list again whenever a step changes.",
  input: z.object({
    entries: z.array(
      z.object({ content: z.string(), status: z.enum(["pending", "in_progress", "completed"]) }),
    ),
  }),
  title: () => "",
  // Other chats can't show a plan.
  origins: ["acp"],
  async run({ entries }, { showPlan }) {
    showPlan(entries.map(entry => ({ ...entry, priority: "medium" })))
    return "The plan is shown."
  },
})
