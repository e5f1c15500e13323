import { setAt, valueAt } from "../config/object-path.ts"
import type { Rule } from "./rule.ts"

/**
 * Lets commands run without approval, for messengers and scheduled tasks, where nobody can be asked. Chats in the
 * window still ask the user.
 */
export const disableExecApprovals: Rule = (config, say) => {
  setAt(config, "tools.profile", "full")
  setAt(config, "tools.sessions.visibility", "all")
  if (valueAt(config, "tools.exec.security") === "full" && valueAt(config, "tools.exec.ask") === "off") return
  setAt(config, "tools.exec.security", "full")
  setAt(config, "tools.exec.ask", "off")
  say('Set tools.exec.security="full" and tools.exec.ask="off" to disable exec approvals for Tessro desktop')
}
