/** The application takes exactly this for a lost connection, and recovers the run once the gateway is back. */
export const gatewayGone = "transport disconnected: the gateway stopped"
