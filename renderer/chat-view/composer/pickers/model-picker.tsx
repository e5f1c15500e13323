import { useTranslation } from "react-i18next"
import { hostApi } from "../../../core/host/host-api.ts"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { MenuCheckItem } from "../../../ui/dropdown-menu.tsx"
import { useTargetAgent } from "./agent-picker.tsx"
import { FixedChoice, PickerButton } from "./picker-button.tsx"
import { PickerMenu } from "./picker-menu.tsx"
import { useChatModel } from "./use-chat-model.ts"

/** Lets the user choose the model of the chat. */
export function ModelPicker({ disabled }: { disabled: boolean }) {
  const { t } = useTranslation("chat")
  const target = useTargetAgent()
  const { choices, chosen, label, isSwitching, choose } = useChatModel(target)
  if (!choices.length) return null
  if (target) return <FixedChoice>{label}</FixedChoice>
  return (
    <PickerMenu
      title={t("composer.modelPickerTitle")}
      onOpen={refreshCatalog}
      trigger={
        <PickerButton
          title={t("composer.pickModel")}
          disabled={disabled || isSwitching}
          switching={isSwitching}
        >
          {label}
        </PickerButton>
      }
    >
      {choices.map(choice => (
        <MenuCheckItem
          key={choice.modelRef}
          checked={choice === chosen}
          onSelect={() => choose(choice.modelRef)}
        >
          {choice.label}
        </MenuCheckItem>
      ))}
    </PickerMenu>
  )
}

/** Refreshes the platform's models, which may have changed. Meanwhile, the menu shows the cached ones. */
async function refreshCatalog(): Promise<void> {
  const response = await hostApi.apiKey.refreshCatalog().catch(() => null)
  // Throttled: the main process has requested the models within the last five minutes, as it does at each start. That
  // may have been after the page loaded them.
  if (response?.refreshed || response?.throttled) await useProvidersStore.getState().refreshProviderSnapshot()
}
