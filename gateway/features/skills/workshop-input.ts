import { z } from "zod"

/** Whether a text is a plain name of a file or folder, without a path or a leading dot. */
const isName = (text: string) => /^[^./\\:\p{Cc}][^/\\:\p{Cc}]{0,99}$/u.test(text)

const isPathInSkill = (path: string) => path.split("/").every(isName) && path.toLowerCase() !== "skill.md"

export const workshopInput = z.object({
  action: z.enum(["apply", "quarantine", "reject"]),
  skill: z.string().refine(isName, "must be a plain folder name, such as weekly-report"),
  content: z.string().min(1).max(250_000).optional(),
  files: z
    .array(
      z.object({
        path: z.string().refine(isPathInSkill, "must be a path inside the skill, such as scripts/run.sh"),
        content: z.string(),
      }),
    )
    .optional(),
})

export type WorkshopInput = z.output<typeof workshopInput>
