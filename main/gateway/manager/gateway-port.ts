import { defaultGatewayPort } from "../../../common/gateway-status.ts"

/** Tests that run side by side have a gateway each. */
export const gatewayPort = Number(process.env.TESSRO_E2E_GATEWAY_PORT) || defaultGatewayPort
