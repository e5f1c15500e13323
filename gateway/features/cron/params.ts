import { z } from "zod"
import { jobSchema } from "./job.ts"
import { scheduleSchema } from "./schedule.ts"

const filled = z.string().trim().min(1)

const fields = z.object({
  name: filled,
  schedule: scheduleSchema,
  payload: z.object({ kind: z.literal("agentTurn"), message: filled }),
  enabled: z.boolean().optional(),
  agentId: jobSchema.shape.id.optional(),
  /** An empty text removes the stored one. */
  delivery: z
    .object({
      mode: z.enum(["none", "announce"]),
      channel: z.string(),
      to: z.string(),
      accountId: z.string(),
    })
    .partial()
    .optional(),
  wakeMode: z.string().optional(),
  sessionTarget: z.string().optional(),
})

export type DeliveryPatch = z.output<typeof fields>["delivery"]

export const newJob = (params: unknown) => read(fields, params)
export const jobPatch = (patch: unknown) => read(fields.partial(), patch, "patch")

function read<T extends z.ZodType>(schema: T, value: unknown, name?: string): z.output<T> {
  const { data, error } = schema.safeParse(value)
  if (!error) return data
  const [{ path, message }] = error.issues as [z.core.$ZodIssue]
  throw new Error(`invalid params: "${[name, ...path].filter(Boolean).join(".")}": ${message}`)
}
