import { defaultGatewayPort } from "../../../common/gateway-status.ts"

/** `TESSRO_E2E_GATEWAY_PORT` is for tests that run in parallel, with a gateway each. */
export const gatewayPort = Number(process.env.TESSRO_E2E_GATEWAY_PORT) || defaultGatewayPort

/** The port for a user who finds the usual one taken by another user of the machine. */
export const portOfUser = () => 20_000 + ((process.getuid?.() ?? 0) % 10_000)
