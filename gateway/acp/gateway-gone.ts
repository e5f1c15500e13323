/**
 * The application recognises a lost connection by this text (`isAcpTransportFailure`), and recovers the run once the
 * gateway is back.
 */
export const gatewayGone = "transport disconnected: the gateway stopped"
