import { ArrowUp, Paperclip, Square } from "lucide-react"
import { useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import type { QuickAccessSkill } from "../../../common/skill-record.ts"
import { isGatewayReady } from "../../core/gateway-state.ts"
import { useKeyRingStore } from "../../core/key-ring.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { cx } from "../../ui/cx.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { AttachmentChip } from "./attachments/attachment-chip.tsx"
import { pickFiles } from "./attachments/pick-files.ts"
import { restoreAttachments } from "./attachments/stage.ts"
import { useFileDrop } from "./attachments/use-file-drop.ts"
import { focusComposer, getComposerInput } from "./composer-focus.ts"
import { ComposerInput } from "./composer-input.tsx"
import { canSendDraft, useDraft } from "./draft.ts"
import { AgentPicker, TargetChip, useTargetAgent } from "./pickers/agent-picker.tsx"
import { ModelPicker } from "./pickers/model-picker.tsx"
import { TargetWorkspace, type WorkspaceOption, WorkspacePicker } from "./pickers/workspace-picker.tsx"
import { type SendPrompt, sendDraft } from "./send-draft.ts"
import { MismatchDialog } from "./skills/mismatch-dialog.tsx"
import { SkillPicker } from "./skills/skill-picker.tsx"
import { StatusLine } from "./status-line.tsx"
import { useDeferredSend } from "./use-deferred-send.ts"
import { useFreshProviders } from "./use-fresh-providers.ts"

export interface ChatComposerProps {
  /**
   * Sends one message. The promise may take as long as the reply. If it resolves to false or rejects, the message
   * returns to the input.
   */
  onSend: SendPrompt
  onStop?: () => void
  /** Whether the page can't accept a message, for example because the chat's folder is missing. */
  disabled?: boolean
  /**
   * Whether the page has just opened and doesn't know its chat yet. Nothing can be sent then, but the input isn't
   * disabled, since what is typed would be lost.
   */
  early?: boolean
  /** Whether a reply is under way. Messages can be sent all the same: the page queues them. */
  sending?: boolean
  /** The workspace shows when both label and path are given. */
  workspaceLabel?: string
  workspacePath?: string
  workspaceOptions?: readonly WorkspaceOption[]
  /** Whether the chat has started in its folder, and stays there. */
  workspaceReadOnly?: boolean
  onSelectWorkspace?: (path: string) => void
  /** Lets the user look for another folder. */
  onBrowseWorkspaces?: () => void
}

/** The input for messages to the agent, with its menus. It is as wide as its container, and stores its draft itself. */
export function ChatComposer({
  onSend,
  onStop,
  disabled = false,
  early = false,
  sending = false,
  workspaceLabel,
  workspacePath,
  workspaceOptions = [],
  workspaceReadOnly = false,
  onSelectWorkspace,
  onBrowseWorkspaces,
}: ChatComposerProps) {
  const { t } = useTranslation("chat")
  const isConnected = useGatewayStore(gateway => isGatewayReady(gateway.status))
  const isKeyRingAwaited = useKeyRingStore(keyRing => keyRing.isAwaited)
  const canSend = useDraft(canSendDraft)
  const target = useTargetAgent()
  const isInputOff = disabled || !isConnected
  const isOff = isInputOff || early
  const isWorkspaceLocked = workspaceReadOnly || isOff || sending
  useFreshProviders()
  useEffect(restoreAttachments, [])
  const { isOver, ...drop } = useFileDrop()
  const field = useRef<HTMLDivElement>(null)
  const [doubtful, setDoubtful] = useState<QuickAccessSkill | null>(null)

  const sendNow = (isConfirmed = false) => {
    sendDraft(onSend, { isConfirmed, onDoubt: setDoubtful }).catch(error =>
      console.error("A message could not be put together:", error),
    )
  }
  const { isWaiting, sendLater } = useDeferredSend(!isOff && canSend, sendNow)
  const send = (isConfirmed?: boolean) => {
    focusComposer()
    if (isOff || !canSend) sendLater()
    else sendNow(isConfirmed)
  }

  return (
    <section data-testid="chat-composer" className="[anchor-name:--composer]" {...drop}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the input has the keys. */}
      <div
        ref={field}
        // The whole box looks like the input, so a click beside the text focuses it: what is typed next would be lost
        // otherwise.
        onMouseDown={event => {
          const clicked = event.target as Element
          // React also reports clicks in the menus, which are elsewhere in the DOM (portals).
          if (!event.currentTarget.contains(clicked) || clicked.closest("button, textarea")) return
          event.preventDefault()
          focusComposer()
          // Deselects the text, as any field does: the next letter would replace the selection.
          const input = getComposerInput()
          input?.setSelectionRange(input.selectionEnd, input.selectionEnd)
        }}
        className={cx(
          "rounded-xl border bg-surface px-2.5 pt-1 pb-2 shadow-card transition-colors focus-within:border-line-strong",
          isOver ? "border-accent! bg-accent-soft!" : "border-line",
        )}
      >
        <DraftChips />
        <ComposerInput
          isOff={isInputOff}
          sending={sending}
          placeholder={
            isConnected
              ? undefined
              : t(isKeyRingAwaited ? "composer.keyRingAwaited" : "composer.gatewayDisconnectedPlaceholder")
          }
          onSend={() => send()}
        />
        <div className="flex items-center gap-1 @max-[330px]:flex-wrap">
          <IconButton
            icon={Paperclip}
            label={t("composer.attachFiles")}
            disabled={isOff || sending}
            onClick={() => pickFiles().then(focusComposer)}
          />
          {workspaceLabel && workspacePath && target && <TargetWorkspace agent={target} />}
          {workspaceLabel && workspacePath && !target && (
            <WorkspacePicker
              label={workspaceLabel}
              path={workspacePath}
              options={workspaceOptions}
              onSelect={isWorkspaceLocked ? undefined : onSelectWorkspace}
              onBrowse={onBrowseWorkspaces}
            />
          )}
          <ModelPicker disabled={isOff || sending} />
          <SkillPicker disabled={isOff || sending} field={field} />
          <AgentPicker disabled={isOff || sending} />
          <div className="ml-auto flex items-center gap-1">
            <IconButton
              icon={Square}
              label={t("composer.stop")}
              variant="outline"
              disabled={!sending || disabled || !onStop}
              onClick={() => {
                onStop?.()
                focusComposer()
              }}
              className={cx("rounded-full! [&_svg]:size-2.5 [&_svg]:fill-current", !sending && "invisible")}
            />
            <IconButton
              icon={ArrowUp}
              label={sending ? t("composer.queue") : t("composer.send")}
              variant="primary"
              disabled={isOff || !canSend}
              onClick={() => send()}
              className="rounded-full!"
            />
          </div>
        </div>
      </div>
      <StatusLine sending={sending} isWaiting={isWaiting} />
      <MismatchDialog
        skill={doubtful}
        onCancel={() => setDoubtful(null)}
        onConfirm={() => {
          setDoubtful(null)
          requestAnimationFrame(() => send(true))
        }}
      />
    </section>
  )
}

function DraftChips() {
  const attachments = useDraft(draft => draft.attachments)
  return (
    <div className="-mr-2 flex max-h-[168px] flex-wrap items-end gap-2 overflow-y-auto pr-2 not-empty:pt-2">
      <TargetChip />
      {attachments.length > 0 && (
        <ul className="contents">
          {attachments.map(attachment => (
            <AttachmentChip key={attachment.id} attachment={attachment} />
          ))}
        </ul>
      )}
    </div>
  )
}
