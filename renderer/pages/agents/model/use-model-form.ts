import { useMemo, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { AgentRecord } from "../../../../common/host/agents.ts"
import { parseModelRef } from "../../../../common/model-refs.ts"
import { errorMessage } from "../../../core/errors.ts"
import { useAgentsStore } from "../../../core/stores/agents.ts"
import { providerChoicesForRuntime } from "../../../core/stores/model-choices.ts"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { useFormErrors } from "../../../ui/use-form-errors.ts"
import {
  composeModelRef,
  initialModelFields,
  type ModelFields,
  noModel,
  overrideToStore,
  withProvider,
} from "./model-fields.ts"

/** The state of the form for an agent's model. Until the user changes a field, the fields follow the agent. */
export function useModelForm(agent: AgentRecord | undefined, onClose: () => void) {
  const { t } = useTranslation("agents", { keyPrefix: "toast" })
  const customProviderName = useTranslation("settings").t("aiProviders.custom")
  const { accounts, statuses, vendors, defaultAccountId, hasLoaded } = useProvidersStore()
  const providers = useMemo(() => {
    const names = [...vendors, { id: "custom", name: customProviderName, canSignIn: false }]
    return providerChoicesForRuntime(accounts, statuses, names, defaultAccountId)
  }, [accounts, statuses, vendors, defaultAccountId, customProviderName])
  const defaultModelRef = useAgentsStore(store => store.defaultModelRef)
  const [typed, setTyped] = useState<ModelFields>()
  const [isSaving, setSaving] = useState(false)
  const openingCount = useRef(0)

  const close = () => {
    openingCount.current++
    faults.mark()
    setTyped(undefined)
    setSaving(false)
    onClose()
  }

  const fields = typed ?? initialModelFields(agent, defaultModelRef, providers)
  const modelRef = composeModelRef(fields)
  const override = overrideToStore(fields, defaultModelRef)
  const isDirty = (override ?? "") !== (agent?.overrideModelRef?.trim() ?? "")

  const faults = useFormErrors({
    provider: !fields.providerKey && t("agentModelProviderRequired"),
    model: !fields.modelId.trim() && t("agentModelIdRequired"),
  })

  const save = async () => {
    if (!agent || isSaving) return
    const problem = faults.find()
    if (problem) return void toast.error(problem)
    if (!isDirty) return
    setSaving(true)
    const opening = openingCount.current
    // The dialog may have been closed during the request, and opened for another agent.
    const isStillOpen = () => opening === openingCount.current
    try {
      await useAgentsStore.getState().updateAgentModel(agent.id, override)
      toast.success(t(override ? "agentModelUpdated" : "agentModelReset"))
      if (isStillOpen()) close()
    } catch (error) {
      toast.error(t("agentModelUpdateFailed", { error: errorMessage(error) }))
    }
    if (isStillOpen()) setSaving(false)
  }

  return {
    fields,
    faultOf: faults.of,
    modelRef,
    providers,
    /** Before the accounts have loaded, an empty list doesn't mean that there are none. */
    hasNoChoice: hasLoaded && providers.length === 0,
    chosenProvider: providers.find(provider => provider.runtimeProviderKey === fields.providerKey),
    chooseProvider(providerKey: string) {
      setTyped(withProvider(fields, providerKey, providers))
    },
    typeModelId: (modelId: string) => setTyped({ ...fields, modelId }),
    chooseDefault: () => setTyped(parseModelRef(defaultModelRef) ?? noModel),
    canUseDefault: Boolean(defaultModelRef) && modelRef !== defaultModelRef?.trim(),
    close,
    canSave: Boolean(modelRef) && isDirty,
    isSaving,
    save,
    /**
     * `isDirty` alone isn't enough: if the agent's own model is also the default one, it is true before the user has
     * changed anything.
     */
    hasUnsavedChanges: isSaving || (typed !== undefined && isDirty),
  }
}
