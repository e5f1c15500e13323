import { defaultGatewayPort } from "../../../common/gateway-status.ts"

/** `TESSRO_E2E_GATEWAY_PORT` is for tests that run in parallel, with a gateway each. */
export const gatewayPort = Number(process.env.TESSRO_E2E_GATEWAY_PORT) || defaultGatewayPort

/** Returns the port to try after one that is taken. The first one after the usual port is different for each user. */
export const portAfter = (port: number) =>
  port === gatewayPort ? 20_000 + ((process.getuid?.() ?? 0) % 10_000) : port + 1
