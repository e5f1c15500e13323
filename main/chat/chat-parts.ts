import { forwardToRenderer } from "../core/host-api/page-events.ts"
import type { GatewayManager } from "../gateway/manager/gateway-manager.ts"
import { AcpSessionAccessRegistry } from "./acp/access-grants.ts"
import { isGatewayAlive } from "./acp/gateway-ready.ts"
import { RunRecoveryCoordinator } from "./acp/run-recovery.ts"
import { type AcpChatRuntime, createAcpChatRuntime } from "./acp/runtime.ts"
import { createAttachmentAccess } from "./attachments/attachment-access.ts"
import { createStagedAttachments } from "./attachments/staged-attachments.ts"
import type { AttachmentAccess, StagedAttachments } from "./attachments/types.ts"
import { composeMediaMessage } from "./compose-message.ts"
import { createOpenWithService, type OpenWithService } from "./open-with/index.ts"
import { SkillWorkshopApprovalRouter } from "./skill-approvals/router.ts"

/** The singletons of the chat feature. */
export interface ChatParts {
  sessionAccess: AcpSessionAccessRegistry
  stagedAttachments: StagedAttachments
  openWith: OpenWithService
  attachmentAccess: AttachmentAccess
  recovery: RunRecoveryCoordinator
  runtime: AcpChatRuntime
  skillApprovals: SkillWorkshopApprovalRouter
}

export function createChatParts(
  gateway: Pick<GatewayManager, "getStatus" | "isConnected" | "rpc">,
  sendToPage: typeof forwardToRenderer = forwardToRenderer,
): ChatParts {
  const sessionAccess = new AcpSessionAccessRegistry()
  const stagedAttachments = createStagedAttachments()
  const openWith = createOpenWithService()
  const attachmentAccess = createAttachmentAccess({
    sessionAccessRegistry: sessionAccess,
    stagedAttachments,
    openWith,
  })
  const recovery = new RunRecoveryCoordinator({
    gateway,
    isGatewayAlive: () => isGatewayAlive(gateway),
    reloadSession: (attachment, signal) => runtime.reattachSession(attachment, signal),
    emitRecovery: envelope => sendToPage("chat:acp-run-recovery", envelope),
    onSettled: settled => runtime.releaseRecoverySession(settled),
  })
  const runtime = createAcpChatRuntime({
    gateway,
    sessionAccess,
    attachmentAccess,
    stagedAttachments,
    recovery,
    composeMediaMessage,
    sendToPage,
  })
  const skillApprovals = new SkillWorkshopApprovalRouter({
    gateway,
    emitRuntimeEvent(event) {
      recovery.recordRuntimeEvent(event)
      sendToPage("chat:runtime-event", event)
    },
    emitPermissionRequest: envelope => sendToPage("chat:acp-permission-request", envelope),
    getGeneration: runtime.getSessionGeneration,
  })
  return { sessionAccess, stagedAttachments, openWith, attachmentAccess, recovery, runtime, skillApprovals }
}
