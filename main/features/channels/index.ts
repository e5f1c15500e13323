import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import type { Feature } from "../../feature.ts"
import type { RefreshableGateway } from "../../providers/gateway-files/gateway-refresh.ts"
import type { createLoginActions } from "./login-actions.ts"

let logins: Promise<ReturnType<typeof createLoginActions>> | undefined

function openLogins(gateway: RefreshableGateway) {
  logins ??= import("./login-actions.ts").then(({ createLoginActions }) => createLoginActions(gateway))
  return logins
}

/** The messengers in which agents answer. */
export const channels: Feature = {
  name: "channels",
  host: ({ gatewayManager }) => ({
    channels: {
      ...lazyActions(
        [
          "configured",
          "accounts",
          "targets",
          "formValues",
          "saveConfig",
          "deleteConfig",
          "setDefaultAccount",
          "setEnabled",
          "validateCredentials",
          "validateConfig",
          "bindingSave",
          "bindingDelete",
        ],
        async () => (await import("./channels-service.ts")).createChannelsHostService(gatewayManager),
      ),
      ...lazyActions(["startLogin", "cancelLogin"], () => openLogins(gatewayManager)),
    },
  }),
  stop: async () => (await logins)?.stop(),
}
