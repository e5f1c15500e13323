import { Folder, FolderOpen } from "lucide-react"
import { useTranslation } from "react-i18next"
import type { AgentRecord } from "../../../../common/host/agents.ts"
import { mainChatOf } from "../../../chat-state/main-chat.ts"
import { useChatStore } from "../../../chat-state/use-chat-store.ts"
import { normalizeWorkspacePath } from "../../../core/workspace.ts"
import { MenuCheckItem, MenuItem, MenuSeparator } from "../../../ui/dropdown-menu.tsx"
import { useWorkspaceChoices } from "../../page/use-open-chat.ts"
import { FixedChoice, PickerButton } from "./picker-button.tsx"
import { PickerMenu } from "./picker-menu.tsx"

export interface WorkspaceOption {
  path: string
  label: string
}

interface WorkspacePickerProps {
  label: string
  path: string
  options: readonly WorkspaceOption[]
  /** If undefined, the folder is shown but can't be changed. */
  onSelect?: (path: string) => void
  /** Lets the user look for a folder that isn't among the options. */
  onBrowse?: () => void
}

/** The folder in which the agent works. A chat that has started stays in its folder. */
export function WorkspacePicker({ label, path, options, onSelect, onBrowse }: WorkspacePickerProps) {
  const { t } = useTranslation("chat")
  if (!onSelect) {
    return (
      <FixedChoice icon={Folder} title={path}>
        {label}
      </FixedChoice>
    )
  }
  const current = normalizeWorkspacePath(path)
  return (
    <PickerMenu
      trigger={
        <PickerButton icon={Folder} title={path}>
          {label}
        </PickerButton>
      }
    >
      {options.map(option => {
        const optionPath = normalizeWorkspacePath(option.path)
        if (!optionPath) return null
        return (
          <MenuCheckItem
            key={optionPath}
            title={optionPath}
            checked={optionPath === current}
            onSelect={() => onSelect(optionPath)}
          >
            {option.label}
          </MenuCheckItem>
        )
      })}
      {onBrowse && (
        <>
          {options.length > 0 && <MenuSeparator />}
          <MenuItem icon={FolderOpen} onSelect={onBrowse}>
            {t("workspace.unavailable.chooseAction")}
          </MenuItem>
        </>
      )}
    </PickerMenu>
  )
}

/** The folder in which the agent that gets the next message continues. */
export function TargetWorkspace({ agent }: { agent: AgentRecord }) {
  const path = useChatStore(() => mainChatOf(agent).workspacePath)
  const { label } = useWorkspaceChoices(path)
  return <WorkspacePicker label={label} path={path} options={[]} />
}
