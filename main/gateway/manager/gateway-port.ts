import { defaultGatewayPort } from "../../../common/gateway-status.ts"

/** `TESSRO_E2E_GATEWAY_PORT` is for tests that run in parallel, with a gateway each. */
export const gatewayPort = Number(process.env.TESSRO_E2E_GATEWAY_PORT) || defaultGatewayPort

/** Returns the port to try next for a user who finds one taken by another user of the machine. */
export const portAfter = (port: number) =>
  port === gatewayPort ? 20_000 + ((process.getuid?.() ?? 0) % 10_000) : port + 1
