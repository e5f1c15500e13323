import type { AcpLoadRequest } from "../../../common/host/chat.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { hostAnswer } from "./host-answer.ts"
import { visit } from "./memory.ts"
import { setSession } from "./state.ts"

export const askToLoad = (request: AcpLoadRequest) =>
  hostAnswer(hostApi.chat.loadAcpSession(request), "ACP session load failed")

/** No session is open then, so that the page can load it again. */
export function endLoad(error: string): void {
  visit.heldEvents = []
  setSession({
    ...{ activeSessionKey: null, workspaceRoot: null, cwd: null },
    ...{ loading: false, sending: false, recovering: false, recovery: null },
    error,
  })
}
