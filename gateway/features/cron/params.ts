import { z } from "zod"
import { jobSchema } from "./job.ts"
import { scheduleSchema } from "./schedule.ts"

const filledText = z.string().trim().min(1)

const fields = z.object({
  name: filledText,
  schedule: scheduleSchema,
  payload: z.object({ kind: z.literal("agentTurn"), message: filledText }),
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

export const parseNewJob = (params: unknown) => parse(fields, params)
export const parseJobPatch = (patch: unknown) => parse(fields.partial(), patch, "patch")

function parse<T extends z.ZodType>(schema: T, value: unknown, name?: string): z.output<T> {
  const { data, error } = schema.safeParse(value)
  if (!error) return data
  const [{ path, message }] = error.issues as [z.core.$ZodIssue]
  throw new Error(`invalid params: "${[name, ...path].filter(Boolean).join(".")}": ${message}`)
}
