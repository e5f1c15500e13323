import { findQqbotTargets } from "../targets/qqbot.ts"
import { allowFromConverter } from "./form-fields.ts"
import type { Messenger } from "./messenger.ts"

export const qqbot: Messenger = {
  id: "qqbot",
  credential: { key: "appId", secret: "clientSecret" },
  pluginEntry: "nothing",
  findTargets: findQqbotTargets,
  ...allowFromConverter,
}
