import i18next from "i18next"
import { useGatewayStore } from "../../core/stores/gateway.ts"

/** Changes the gateway's configuration. Rejects if somebody else has changed it since it was read. */
export async function switchDreams(enabled: boolean): Promise<void> {
  const { rpc } = useGatewayStore.getState()
  const config = await rpc<{ hash?: string } | null>("config.get", {}, 12_000)
  if (!config?.hash) throw new Error(i18next.t("dreams:errors.configHashMissing"))
  const change = { plugins: { entries: { "memory-core": { config: { dreaming: { enabled } } } } } }
  await rpc(
    "config.patch",
    {
      raw: JSON.stringify(change),
      baseHash: config.hash,
      note: `${enabled ? "Enable" : "Disable"} memory dreaming from Tessro Dreams.`,
    },
    30_000,
  )
}
