import { Folder, FolderOpen } from "lucide-react"
import { useTranslation } from "react-i18next"
import { normalizeWorkspacePath } from "../../../core/workspace.ts"
import { MenuCheckItem, MenuItem, MenuSeparator } from "../../../ui/dropdown-menu.tsx"
import { PickerButton } from "./picker-button.tsx"
import { PickerMenu } from "./picker-menu.tsx"

export interface WorkspaceOption {
  path: string
  label: string
}

interface WorkspacePickerProps {
  label: string
  path: string
  options: readonly WorkspaceOption[]
  /** Without it the folder can only be read. */
  onSelect?: (path: string) => void
  /** Lets the user look for a folder that isn't among the options. */
  onBrowse?: () => void
}

/** The folder in which the agent works. A chat that has begun stays in its folder. */
export function WorkspacePicker({ label, path, options, onSelect, onBrowse }: WorkspacePickerProps) {
  const { t } = useTranslation("chat")
  if (!onSelect) {
    return (
      <span
        title={path}
        className="flex h-[27px] min-w-0 items-center gap-1.5 pr-[25px] pl-1.5 text-[13px] text-muted narrow:pr-1.5"
      >
        <Folder size={14} aria-hidden className="shrink-0" />
        <span className="max-w-[220px] truncate narrow:sr-only">{label}</span>
      </span>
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
