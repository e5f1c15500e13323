import type { TFunction } from "i18next"

/** Why the gateway asks about a file each time (`gateway/agent/permissions.ts`). */
const doubts = ["changesAgent", "startsProgram", "noText"] as const

/** They stand in brackets below what is asked about. All else is shown as it will be run. */
export const questionTitle = (title: string, t: TFunction<"chat">): string =>
  title.replace(/\n\([^\n]+\)$/, reasons =>
    doubts.reduce(
      (text, key) => text.replace(t(`acp.doubts.${key}`, { lng: "en" }), t(`acp.doubts.${key}`)),
      reasons,
    ),
  )
